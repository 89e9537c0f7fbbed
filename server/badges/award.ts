import { and, eq } from 'drizzle-orm'
import type { Day, EarnedBadge, Id } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import { tasksDone, tasksNeeded } from '../challenges/season'
import type { Db } from '../db'
import { badgeLevels } from '../db/schema'
import { asNews, badges, seasonKey } from './catalogue'
import { badgeFigures } from './figures'

export { asNews } from './catalogue'

/** What led to the write that may have earned something. */
export interface Cause {
  /** The reader's day of the write. */
  today: Day
  /** The timed session, so that a repeated call can answer its levels again. */
  sessionId?: Id
  fromImport?: boolean
}

/**
 * Compares the reader's figures with the levels not yet earned, stores those reached and answers them. Follows every
 * write that can change a figure, in its transaction.
 */
export async function awardBadges(tx: Db, reader: Id, cause: Cause): Promise<EarnedBadge[]> {
  const earned = await tx.select({ key: badgeLevels.key }).from(badgeLevels).where(eq(badgeLevels.userId, reader))
  const open = (await reachedLevels(tx, reader, cause.today)).filter(key => !earned.some(level => level.key === key))
  if (!open.length) return []
  const { sessionId, fromImport } = cause
  const added = await tx.insert(badgeLevels)
    .values(open.map(key => ({ userId: reader, key, family: asNews(key).family, sessionId, fromImport })))
    .onConflictDoNothing().returning({ key: badgeLevels.key })
  return added.map(({ key }) => asNews(key))
}

async function reachedLevels(db: Db, reader: Id, today: Day): Promise<string[]> {
  const { figures } = await badgeFigures(db, reader)
  const season = seasonOf(today)
  return [
    ...badges.flatMap(({ key, levels }) => levels.filter(({ target }) => figures[key] >= target)).map(({ key }) => key),
    ...(await tasksDone(db, reader, season, today) >= tasksNeeded ? [seasonKey(season)] : []),
  ]
}

/** The levels that one timed session earned, in whichever of its saves. */
export async function badgesOfSession(db: Db, reader: Id, sessionId: Id): Promise<EarnedBadge[]> {
  const levels = await db.select({ key: badgeLevels.key }).from(badgeLevels)
    .where(and(eq(badgeLevels.userId, reader), eq(badgeLevels.sessionId, sessionId)))
    .orderBy(badgeLevels.earnedAt, badgeLevels.key)
  return levels.map(({ key }) => asNews(key))
}
