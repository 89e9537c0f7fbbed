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

/** The change that may have earned badges. */
export interface BadgeTrigger {
  /** The reader's date at the time of the change. */
  today: Day
  /** The finish date that was entered. It decides which season's badge is checked. */
  finishedOn?: Day | null
  /** The kinds of data that were changed. If omitted, all badges are checked. */
  changed?: readonly ChangeKind[]
  /** The timed session, stored with its badges so that a retry can return them again. */
  sessionId?: Id
  /** The reading that was changed. If it is private, friends don't see the badges that it earned. */
  userBookId?: Id
  /** The visibility of the review that was saved. If it is private, friends don't see the badges that it earned. */
  visibility?: Visibility
  fromImport?: boolean
}

/**
 * Stores the badge levels that the reader has newly reached, and returns them. Call it after every write that can
 * affect badges, in the same transaction. Only the badges that the trigger can affect are checked.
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

/** The badge levels that a timed session has earned, in any of its saves. */
export async function badgesOfSession(db: Db, reader: Id, sessionId: Id): Promise<EarnedBadge[]> {
  const levels = await db.select({ key: badgeLevels.key }).from(badgeLevels)
    .where(and(eq(badgeLevels.userId, reader), eq(badgeLevels.sessionId, sessionId)))
    .orderBy(badgeLevels.earnedAt, badgeLevels.key)
  return levels.map(({ key }) => earnedBadge(key))
}
