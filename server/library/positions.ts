import { and, desc, eq, isNotNull, max, ne, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { now } from '../clock'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import { positionChange, type ReadingChange, type ReadingPosition, type Reading } from './readingChanges'

/** Pages say more. But a device that hasn't heard of them yet goes on counting in percent, on page 0. */
export const percentWithoutPage = (
  { pageTotal }: Reading, page: number | null, percent?: number | null,
): number | null =>
  pageTotal && page ? null : percent ?? null

/** Whether a book doesn't stand there already. A finished one may have been read further than it was known to be. */
export function isNewPosition(reading: Reading, { page, percent }: ReadingPosition): boolean {
  const { status, progressPage, pageBefore, percentBefore } = reading
  if (status === 'read') return (page ?? 0) > (pageBefore ?? 0) || (percent ?? 0) > (percentBefore ?? 0)
  return (page ?? progressPage) !== progressPage || (percent ?? reading.percent) !== reading.percent
}

/**
 * Since when a book stands where an entry of the log puts it: from now on. But what arrives late, such as a session
 * that waited for its connection, belongs to `saidAt`. It takes nothing back that has been given since further on.
 */
export async function timeOfPosition(
  tx: Db, reading: Reading, entryId: Id, position: ReadingPosition, reportedAt?: Date,
): Promise<Date | null> {
  const { page = null, percent = null } = position
  const reportTime = reportedAt?.toISOString() ?? null
  const [otherEntries] = await tx.select({
    latest: max(readingLog.placedAt),
    areLaterAndFurther: sql<boolean | null>`bool_or(reading_log.placed_at >= ${reportTime}
      and (reading_log.saved_page > ${page}::int or reading_log.saved_percent > ${percent}::float))`,
  }).from(readingLog).where(and(eq(readingLog.userBookId, reading.id), ne(readingLog.id, entryId)))
  if (reportedAt && otherEntries?.areLaterAndFurther) return reportedAt
  if (reading.status === 'read' && !isNewPosition(reading, position)) return null
  const latest = Number(otherEntries?.latest ?? 0)
  const isLatest = reportedAt !== undefined && Number(reportedAt) > latest
  // No two places of a book are given at once, whatever the clock says.
  return new Date(Math.max(Number(isLatest ? reportedAt : now()), latest + 1))
}

/** Puts a book where the log has it last. */
export async function latestPositionChange(tx: Db, reading: Reading): Promise<ReadingChange> {
  const [latest] = await tx.select({ page: readingLog.endPage, percent: readingLog.savedPercent }).from(readingLog)
    .where(and(eq(readingLog.userBookId, reading.id), isNotNull(readingLog.placedAt)))
    .orderBy(desc(readingLog.placedAt), desc(readingLog.endPage)).limit(1)
  return latest ? positionChange(reading, latest) : {}
}
