import { and, eq, inArray, or, sql } from 'drizzle-orm'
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
import { periodOf, storedChallenges } from './storedChallenges'

export function startChallenge(db: Db, reader: Id, input: NewChallenge): Promise<Challenge> {
  const { id: deviceId, kind, config, today } = input
  const year = yearFor(input)
  const template = kind === 'bingo' ? config.template ?? null : null
  return libraryTransaction(db, reader, async tx => {
    const [existing] = await storedChallenges(tx, reader, sql`challenges.id = ${deviceId ?? null}`)
    if (existing) return buildChallenge(tx, reader, existing.id, today)
    if (await isDuplicate(tx, reader, { kind, year, template }, today)) throw new ApiError('challenge_exists')
    const [added] = await tx.insert(challenges).values({
      id: deviceId, userId: reader, kind, year, template,
      season: template === 'season' ? seasonOf(today).season : null,
      custom: template === 'custom' ? config.custom : null,
    }).onConflictDoNothing().returning({ id: challenges.id })
    const { id } = requireFound(added)
    if (template === 'custom') await copyPicks(tx, reader, id, input.books)
    return awardBadgesAndBuild(tx, reader, id, today)
  })
}

/**
 * Puts books on a custom card that replaces another card, so that unchanged squares stay filled. `sentPicks` come from
 * the device, since the server knows neither which card is replaced nor the texts of ready-made cards. Without them,
 * the picks of the newest other custom card are copied, unless it is full.
 */
async function copyPicks(tx: Db, reader: Id, id: Id, sentPicks?: Record<string, Id>): Promise<void> {
  const cards = await storedChallenges(tx, reader, sql`template = 'custom' and archived_at is null`)
  const card = cards.find(each => each.id === id)
  const formerCard = cards.find(each => each.id !== id && each.year === card?.year)
  const formerPicks = Object.entries(formerCard?.picks ?? {})
  const wasFull = formerPicks.length === card?.custom?.length
  const isUnchanged = (slot: string) => formerCard?.custom?.[Number(slot)] === card?.custom?.[Number(slot)]
  const unchangedPicks = formerPicks.filter(([slot]) => !wasFull && isUnchanged(slot))
  const books = sentPicks ?? Object.fromEntries(unchangedPicks)
  const ownBooks = await tx.select({ id: userBooks.id }).from(userBooks)
    .where(and(eq(userBooks.userId, reader), inArray(userBooks.id, Object.values(books))))
  const picks = Object.entries(books)
    .filter(([slot, book]) => card?.custom?.[Number(slot)] && ownBooks.some(({ id }) => id === book))
  if (!picks.length) return
  await tx.insert(challengePicks).values(picks.map(([slot, userBookId]) => ({ challengeId: id, slot, userBookId })))
}

/** The current year, or in December also the next. A card that replaces one of an earlier year gets the current one. */
function yearFor({ kind, year, today }: NewChallenge): number {
  const thisYear = Number(today.slice(0, 4))
  if (year === thisYear || (year === thisYear + 1 && today.slice(5, 7) === '12')) return year
  if (kind === 'bingo' && year < thisYear) return thisYear
  throw new ApiError('invalid_year', 'year')
}

type ChallengeType = Pick<typeof challenges.$inferSelect, 'kind' | 'year' | 'template'>

/** Boards can be started once a year, bingo cards again when full or over, and custom cards at any time. */
async function isDuplicate(tx: Db, reader: Id, { kind, year, template }: ChallengeType, today: Day): Promise<boolean> {
  if (template === 'custom') return false
  const sameKind = (await storedChallenges(tx, reader)).filter(other => !other.isArchived && other.kind === kind)
  if (kind !== 'bingo') return sameKind.some(other => other.year === year)
  const cards = await loadChallengeProgress(tx, reader, sameKind.filter(other => other.template === template))
  return cards.some(({ isComplete, endsOn }) => !isComplete && endsOn >= today)
}

export function changeChallenge(db: Db, reader: Id, id: Id, change: ChallengeChange): Promise<Challenge> {
  const { skipArticles, status, today } = change
  return libraryTransaction(db, reader, async tx => {
    const { kind, isArchived } = await requireChallenge(tx, reader, id)
    if (skipArticles !== undefined && kind !== 'abc') throw new ApiError('invalid_config', 'skipArticles')
    const columns = { skipArticles, archivedAt: status && !isArchived ? now() : undefined }
    if (hasValues(columns)) await tx.update(challenges).set(columns).where(eq(challenges.id, id))
    return awardBadgesAndBuild(tx, reader, id, today)
  })
}

/** Picks a book for a slot and removes it from any other slot of the board. Null removes the pick of the slot. */
export function chooseBookForSlot(
  db: Db, reader: Id, id: Id, slot: string, userBookId: Id | null, today: Day,
): Promise<Challenge> {
  return libraryTransaction(db, reader, async tx => {
    const stored = await requireChallenge(tx, reader, id)
    if (!boardOf(stored).slots.some(({ key }) => key === slot)) throw new ApiError('invalid_slot')
    if (userBookId) {
      const { status, finishedOn } = await requireOwnReading(tx, reader, userBookId)
      const { from, to } = periodOf(stored)
      if (status !== 'read') throw new ApiError('book_not_finished', 'userBookId')
      if (!finishedOn || finishedOn < from || finishedOn > to) throw new ApiError('book_not_in_year', 'userBookId')
    }
    await tx.delete(challengePicks).where(and(eq(challengePicks.challengeId, id), or(
      eq(challengePicks.slot, slot), userBookId ? eq(challengePicks.userBookId, userBookId) : undefined)))
    if (userBookId) await tx.insert(challengePicks).values({ challengeId: id, slot, userBookId })
    return awardBadgesAndBuild(tx, reader, id, today)
  })
}

async function awardBadgesAndBuild(tx: Db, reader: Id, id: Id, today: Day): Promise<Challenge> {
  await awardBadges(tx, reader, { today })
  return buildChallenge(tx, reader, id, today)
}
