import { and, eq } from 'drizzle-orm'
import type { Visibility } from '@contract/keys'
import type { Day, EarnedBadge, Id } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import { isForOthers } from '@contract/visibility'
import { countCompletedTasks, tasksNeededForBadge } from '../challenges/season'
import type { Db } from '../db'
import { badgeLevels, userBooks } from '../db/schema'
import { loadBadgeFigures, type ChangeKind } from './badgeFigures'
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
  const earnedLevels = await tx.select({ key: badgeLevels.key }).from(badgeLevels).where(eq(badgeLevels.userId, reader))
  const earnedKeys = new Set(earnedLevels.map(({ key }) => key))
  const newKeys = [
    ...await findNewLevels(tx, reader, earnedKeys, trigger),
    ...await findNewSeasonBadge(tx, reader, earnedKeys, trigger),
  ]
  if (!newKeys.length) return []
  const { sessionId, fromImport } = trigger
  const fromPrivate = await isPrivateChange(tx, trigger)
  const newLevels = newKeys.map(key =>
    ({ userId: reader, key, family: earnedBadge(key).family, sessionId, fromImport, fromPrivate }))
  const storedLevels = await tx.insert(badgeLevels).values(newLevels).onConflictDoNothing()
    .returning({ key: badgeLevels.key })
  return storedLevels.map(({ key }) => earnedBadge(key))
}

async function isPrivateChange(db: Db, { userBookId, visibility }: BadgeTrigger): Promise<boolean> {
  if (visibility && !isForOthers(visibility)) return true
  if (!userBookId) return false
  const [book] = await db.select({ level: userBooks.level }).from(userBooks).where(eq(userBooks.id, userBookId))
  return !!book && !isForOthers(book.level)
}

async function findNewLevels(db: Db, reader: Id, earnedKeys: Set<string>, trigger: BadgeTrigger): Promise<string[]> {
  const unfinishedBadges = badges
    .map(({ key, levels }) => ({ key, missingLevels: levels.filter(level => !earnedKeys.has(level.key)) }))
    .filter(({ missingLevels }) => missingLevels.length)
  const unfinishedKeys = unfinishedBadges.map(({ key }) => key)
  const figures = await loadBadgeFigures(db, reader, { keys: unfinishedKeys, changed: trigger.changed })
  const reachedLevels = unfinishedBadges.flatMap(({ key, missingLevels }) =>
    missingLevels.filter(({ target }) => (figures[key] ?? 0) >= target))
  return reachedLevels.map(({ key }) => key)
}

async function findNewSeasonBadge(
  db: Db, reader: Id, earnedKeys: Set<string>, { today, finishedOn, changed }: BadgeTrigger,
): Promise<string[]> {
  const season = seasonOf(finishedOn ?? today)
  const badgeKey = seasonKey(season)
  const affectsSeason = !changed || changed.includes('books') || changed.includes('log')
  if (!affectsSeason || earnedKeys.has(badgeKey)) return []
  const completedTasks = await countCompletedTasks(db, reader, season, today)
  return completedTasks >= tasksNeededForBadge ? [badgeKey] : []
}

/** The badge levels that a timed session has earned, in any of its saves. */
export async function loadBadgesOfSession(db: Db, reader: Id, sessionId: Id): Promise<EarnedBadge[]> {
  const levels = await db.select({ key: badgeLevels.key }).from(badgeLevels)
    .where(and(eq(badgeLevels.userId, reader), eq(badgeLevels.sessionId, sessionId)))
    .orderBy(badgeLevels.earnedAt, badgeLevels.key)
  return levels.map(({ key }) => earnedBadge(key))
}
