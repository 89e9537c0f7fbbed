import { and, eq } from 'drizzle-orm'
import type { Visibility } from '@contract/keys'
import type { Day, EarnedBadge, Id } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import { isForOthers } from '@contract/visibility'
import { countCompletedTasks, tasksNeededForBadge } from '../challenges/season'
import type { Db } from '../db'
import { badgeLevels, userBooks } from '../db/schema'
import { badgeFigures, type ChangeKind } from './badgeFigures'
import { badges, earnedBadge, seasonKey } from './definitions'

/** What led to the write that may have earned something. */
export interface BadgeTrigger {
  /** The reader's day of the write. */
  today: Day
  /** The finish that it entered, perhaps one of a season that is over. */
  finishedOn?: Day | null
  /** All that it changed; left out: anything. */
  changed?: readonly ChangeKind[]
  /** The timed session, so that a repeated call can answer its levels again. */
  sessionId?: Id
  /** The reading that was changed. Friends don't hear of what a private one earned. */
  userBookId?: Id
  /** The level of the review that was saved: it is the same with a private one. */
  visibility?: Visibility
  fromImport?: boolean
}

/**
 * Compares the reader's figures with the levels not yet earned, stores those reached and answers them. Follows every
 * write that can change a figure, in its transaction, and looks up only what this one can have changed.
 */
export async function awardBadges(tx: Db, reader: Id, trigger: BadgeTrigger): Promise<EarnedBadge[]> {
  const levels = await tx.select({ key: badgeLevels.key }).from(badgeLevels).where(eq(badgeLevels.userId, reader))
  const reachedKeys = await newlyReachedKeys(tx, reader, new Set(levels.map(({ key }) => key)), trigger)
  if (!reachedKeys.length) return []
  const { sessionId, fromImport } = trigger
  const origin = { sessionId, fromImport, fromPrivate: await isPrivateChange(tx, trigger) }
  const added = await tx.insert(badgeLevels)
    .values(reachedKeys.map(key => ({ userId: reader, key, family: earnedBadge(key).family, ...origin })))
    .onConflictDoNothing().returning({ key: badgeLevels.key })
  return added.map(({ key }) => earnedBadge(key))
}

async function isPrivateChange(db: Db, { userBookId, visibility }: BadgeTrigger): Promise<boolean> {
  if (visibility && !isForOthers(visibility)) return true
  if (!userBookId) return false
  const [book] = await db.select({ level: userBooks.level }).from(userBooks).where(eq(userBooks.id, userBookId))
  return !!book && !isForOthers(book.level)
}

async function newlyReachedKeys(
  db: Db, reader: Id, earnedKeys: Set<string>, { today, finishedOn, changed }: BadgeTrigger,
): Promise<string[]> {
  const openBadges = badges
    .map(({ key, levels }) => ({ key, levels: levels.filter(level => !earnedKeys.has(level.key)) }))
    .filter(({ levels }) => levels.length)
  const figures = await badgeFigures(db, reader, { keys: openBadges.map(({ key }) => key), changed })
  const reachedLevels = openBadges.flatMap(({ key, levels }) =>
    levels.filter(({ target }) => (figures[key] ?? 0) >= target))
  const reachedKeys = reachedLevels.map(({ key }) => key)

  const season = seasonOf(finishedOn ?? today)
  const affectsSeason = !changed || changed.includes('books') || changed.includes('log')
  if (!affectsSeason || earnedKeys.has(seasonKey(season))) return reachedKeys
  const completedTasks = await countCompletedTasks(db, reader, season, today)
  return completedTasks >= tasksNeededForBadge ? [...reachedKeys, seasonKey(season)] : reachedKeys
}

/** The levels that one timed session earned, in whichever of its saves. */
export async function badgesOfSession(db: Db, reader: Id, sessionId: Id): Promise<EarnedBadge[]> {
  const levels = await db.select({ key: badgeLevels.key }).from(badgeLevels)
    .where(and(eq(badgeLevels.userId, reader), eq(badgeLevels.sessionId, sessionId)))
    .orderBy(badgeLevels.earnedAt, badgeLevels.key)
  return levels.map(({ key }) => earnedBadge(key))
}
