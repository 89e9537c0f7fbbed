import { and, between, eq, inArray, isNull, or, sql } from 'drizzle-orm'
import type { Challenge, Day, Id } from '@contract/records'
import type { ChallengeChange, NewChallenge } from '@contract/requests/challenges'
import { seasonOf } from '@contract/seasons'
import { awardBadges } from '../badges/award'
import { now } from '../clock'
import type { Db } from '../db'
import { challengePicks, challenges, userBooks } from '../db/schema'
import { hasValues } from '../db/write'
import { ApiError, requireFound } from '../http/errors'
import { libraryTransaction, requireOwnReading } from '../library/readings'
import { boardOf } from './boards'
import { buildChallenge, requireChallenge } from './challenge'
import { loadChallengeProgress } from './progress'
import { periodOf, loadStoredChallenges, type StoredChallenge } from './storedChallenges'

export function startChallenge(db: Db, reader: Id, input: NewChallenge): Promise<Challenge> {
  const { id: idFromDevice, kind, config, today } = input
  const year = yearOfNewChallenge(input)
  const template = kind === 'bingo' ? config.template ?? null : null
  return libraryTransaction(db, reader, async tx => {
    const [existingChallenge] = await loadStoredChallenges(tx, reader, sql`challenges.id = ${idFromDevice ?? null}`)
    if (existingChallenge) return buildChallenge(tx, reader, existingChallenge.id, today)
    if (await isDuplicate(tx, reader, { kind, year, template }, today)) throw new ApiError('challenge_exists')
    const [newChallenge] = await tx.insert(challenges).values({
      id: idFromDevice, userId: reader, kind, year, template,
      season: template === 'season' ? seasonOf(today).season : null,
      custom: template === 'custom' ? config.custom : null,
    }).onConflictDoNothing().returning({ id: challenges.id })
    const { id } = requireFound(newChallenge)
    if (kind === 'bingo') await storeInitialPicks(tx, reader, id, input.books)
    return awardBadgesAndBuild(tx, reader, id, today)
  })
}

/**
 * Puts the books of the former card on a new bingo card, and those that the device has sent. Only the device knows
 * which squares of a ready-made card a custom card keeps, since the texts of ready-made cards aren't on the server.
 */
async function storeInitialPicks(tx: Db, reader: Id, id: Id, sentPicks: Record<string, Id> = {}): Promise<void> {
  const newCard = await requireChallenge(tx, reader, id)
  const picks = {
    ...await loadPicksOfFormerCard(tx, reader, newCard),
    ...await selectAllowedPicks(tx, reader, newCard, sentPicks),
  }
  const newPicks = Object.entries(picks).map(([slot, userBookId]) => ({ challengeId: id, slot, userBookId }))
  if (newPicks.length) await tx.insert(challengePicks).values(newPicks)
}

/**
 * The picks of the newest other card with the same template and period, for squares that stay the same. A stopped card
 * comes back with them. A full card keeps them, so that the new card starts empty.
 */
async function loadPicksOfFormerCard(tx: Db, reader: Id, newCard: StoredChallenge): Promise<Record<string, Id>> {
  const cards = await loadStoredChallenges(tx, reader, sql`template = ${newCard.template}`)
  const formerCard = cards.find(card => card.id !== newCard.id && periodOf(card).from === periodOf(newCard).from)
  if (!formerCard) return {}
  const [progress] = await loadChallengeProgress(tx, reader, [formerCard])
  const wasStopped = formerCard.isArchived
  if (progress?.isComplete && !wasStopped) return {}
  const isUnchanged = (slot: string) => formerCard.custom?.[Number(slot)] === newCard.custom?.[Number(slot)]
  return Object.fromEntries(Object.entries(formerCard.picks).filter(([slot]) => isUnchanged(slot)))
}

/** Returns only picks for squares of a custom card, and only of the reader's own books that may still count. */
async function selectAllowedPicks(
  tx: Db, reader: Id, newCard: StoredChallenge, picks: Record<string, Id>,
): Promise<Record<string, Id>> {
  const { from, to } = periodOf(newCard)
  const isUnfinishedOrInTime = or(isNull(userBooks.finishedOn), between(userBooks.finishedOn, from, to))
  const allowedBooks = await tx.select({ id: userBooks.id }).from(userBooks)
    .where(and(eq(userBooks.userId, reader), inArray(userBooks.id, Object.values(picks)), isUnfinishedOrInTime))
  const hasSlot = (slot: string) => newCard.custom?.[Number(slot)] !== undefined
  const isAllowed = (userBookId: Id) => allowedBooks.some(book => book.id === userBookId)
  const allowedPicks = Object.entries(picks).filter(([slot, userBookId]) => hasSlot(slot) && isAllowed(userBookId))
  return Object.fromEntries(allowedPicks)
}

/** The current year, or in December also the next. A card that replaces one of an earlier year gets the current one. */
function yearOfNewChallenge({ kind, year, today }: NewChallenge): number {
  const thisYear = Number(today.slice(0, 4))
  const isDecember = today.slice(5, 7) === '12'
  const isCurrentOrNext = year === thisYear || (isDecember && year === thisYear + 1)
  if (isCurrentOrNext) return year
  const isRenewalOfPastCard = kind === 'bingo' && year < thisYear
  if (isRenewalOfPastCard) return thisYear
  throw new ApiError('invalid_year', 'year')
}

type ChallengeType = Pick<typeof challenges.$inferSelect, 'kind' | 'year' | 'template'>

/**
 * Boards can be started once a year, bingo cards again when full or over, and custom cards at any time. Archived
 * challenges don't count.
 */
async function isDuplicate(tx: Db, reader: Id, { kind, year, template }: ChallengeType, today: Day): Promise<boolean> {
  if (template === 'custom') return false
  const existingChallenges = await loadStoredChallenges(tx, reader)
  const othersOfKind = existingChallenges.filter(other => !other.isArchived && other.kind === kind)
  if (kind !== 'bingo') return othersOfKind.some(other => other.year === year)
  const cards = await loadChallengeProgress(tx, reader, othersOfKind.filter(other => other.template === template))
  return cards.some(({ isComplete, endsOn }) => !isComplete && endsOn >= today)
}

export function changeChallenge(db: Db, reader: Id, id: Id, change: ChallengeChange): Promise<Challenge> {
  const { skipArticles, status, today } = change
  return libraryTransaction(db, reader, async tx => {
    const { kind, isArchived } = await requireChallenge(tx, reader, id)
    if (skipArticles !== undefined && kind !== 'abc') throw new ApiError('invalid_config', 'skipArticles')
    const isArchiving = status === 'archived' && !isArchived
    const columns = { skipArticles, archivedAt: isArchiving ? now() : undefined }
    if (hasValues(columns)) await tx.update(challenges).set(columns).where(eq(challenges.id, id))
    return awardBadgesAndBuild(tx, reader, id, today)
  })
}

/** Picks a book for a slot and removes it from any other slot of the board. Null removes the pick of the slot. */
export function chooseBookForSlot(
  db: Db, reader: Id, id: Id, slot: string, userBookId: Id | null, today: Day,
): Promise<Challenge> {
  return libraryTransaction(db, reader, async tx => {
    const challenge = await requireChallenge(tx, reader, id)
    const hasSlot = boardOf(challenge).slots.some(({ key }) => key === slot)
    if (!hasSlot) throw new ApiError('invalid_slot')
    if (userBookId) await requireFinishedInTime(tx, reader, userBookId, challenge)

    const isPickOfBook = userBookId ? eq(challengePicks.userBookId, userBookId) : undefined
    await tx.delete(challengePicks)
      .where(and(eq(challengePicks.challengeId, id), or(eq(challengePicks.slot, slot), isPickOfBook)))
    if (userBookId) await tx.insert(challengePicks).values({ challengeId: id, slot, userBookId })
    return awardBadgesAndBuild(tx, reader, id, today)
  })
}

async function requireFinishedInTime(tx: Db, reader: Id, userBookId: Id, challenge: StoredChallenge) {
  const { status, finishedOn } = await requireOwnReading(tx, reader, userBookId)
  const { from, to } = periodOf(challenge)
  if (status !== 'read') throw new ApiError('book_not_finished', 'userBookId')
  if (!finishedOn || finishedOn < from || finishedOn > to) throw new ApiError('book_not_in_year', 'userBookId')
}

async function awardBadgesAndBuild(tx: Db, reader: Id, id: Id, today: Day): Promise<Challenge> {
  await awardBadges(tx, reader, { today })
  return buildChallenge(tx, reader, id, today)
}
