import { and, desc, eq, isNotNull, lt, max, ne, or, sql, type SQL } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { ago } from '../clock'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import { positionChange, type ReadingChange, type ReadingPosition, type Reading } from './readingChanges'

/** Returns the percentage to save, or null if the page determines it. Devices without the page count send page 0. */
export function percentWithoutPage({ pageTotal }: Reading, page: number | null, percent: number | null = null) {
  return pageTotal && page ? null : percent
}

/** Whether the book isn't at this position yet. A finished book is compared with its position before the finish. */
export function isNewPosition(reading: Reading, { page = null, percent = null }: ReadingPosition): boolean {
  const { status, progressPage, pageBefore, percentBefore } = reading
  if (status === 'read') return (page ?? 0) > (pageBefore ?? 0) || (percent ?? 0) > (percentBefore ?? 0)
  const hasNewPage = page !== null && page !== progressPage
  const hasNewPercent = percent !== null && percent !== reading.percent
  return hasNewPage || hasNewPercent
}

interface PositionEntry {
  id: Id
  position: ReadingPosition
  /** When the position was reached. Omit it if the reader has just entered the position. */
  reportedAt?: Date
  /** How long ago the reader entered a position without `reportedAt`. */
  ageMs?: number
  /** Whether the reader has just added the position to a session that was saved before. */
  isAddedToSession?: boolean
}

/**
 * Returns the `placedAt` of a log entry, or null if the entry never sets the book's position. The entry with the latest
 * `placedAt` sets it. That is this entry, unless it was sent late and a later one is further on in the book.
 */
export async function choosePositionTime(tx: Db, reading: Reading, entry: PositionEntry): Promise<Date | null> {
  const { position, reportedAt, ageMs = 0 } = entry
  const { latestTimeMs, wouldMoveBookBack } = await compareWithOtherEntries(tx, reading, entry)
  if (reportedAt && wouldMoveBookBack) return reportedAt
  const wasReachedBeforeFinish = reading.status === 'read' && !isNewPosition(reading, position)
  if (wasReachedBeforeFinish) return null

  const wasReportedLatest = reportedAt !== undefined && Number(reportedAt) > latestTimeMs
  const time = wasReportedLatest ? reportedAt : ago(ageMs)
  // Two entries of a book never get the same time, even if the clock was put back.
  const earliestFreeTimeMs = latestTimeMs + 1
  return new Date(Math.max(Number(time), earliestFreeTimeMs))
}

/**
 * `wouldMoveBookBack` means that another entry is both later than this one and further on in the book. Without a page
 * count, a page can't be compared with a percentage. The later entry then counts as further on, unless the reader has
 * just added this position to a saved session.
 */
async function compareWithOtherEntries(tx: Db, reading: Reading, entry: PositionEntry) {
  const { id, position: { page = null, percent = null }, reportedAt, isAddedToSession } = entry
  const isLater = sql`reading_log.placed_at >= ${reportedAt?.toISOString() ?? null}`
  // If the page count is known, percentages are compared as pages. Otherwise, this is null, which `greatest` ignores.
  const pageAt = (percentage: SQL) => sql`round(${percentage} * ${reading.pageTotal}::int / 100)`
  const otherPage = sql`greatest(reading_log.saved_page, ${pageAt(sql`reading_log.saved_percent`)})`
  const thisPage = sql`greatest(${page}::int, ${pageAt(sql`${percent}::float`)})`
  const treatsIncomparableAsFurther = reading.pageTotal === null && !isAddedToSession
  const isIncomparable = sql`(reading_log.saved_percent is null) <> (${percent}::float is null)`
  const isFurther = sql`(${otherPage} > ${thisPage} or reading_log.saved_percent > ${percent}::float
    or (${treatsIncomparableAsFurther}::bool and ${isIncomparable}))`
  const [otherEntries] = await tx.select({
    latestTime: max(readingLog.placedAt),
    isAnyAhead: sql<boolean | null>`bool_or(${isLater} and ${isFurther})`,
  }).from(readingLog).where(and(eq(readingLog.userBookId, reading.id), ne(readingLog.id, id)))
  return { latestTimeMs: Number(otherEntries?.latestTime ?? 0), wouldMoveBookBack: otherEntries?.isAnyAhead ?? false }
}

/** The columns that move a book to the latest position in its log. */
export async function latestPositionChange(tx: Db, reading: Reading): Promise<ReadingChange> {
  const { status, gaveUpAt } = reading
  // Sessions that began after the reader gave the book up don't move it.
  const movesBook = status === 'dnf' && gaveUpAt
    ? or(eq(readingLog.timed, false), lt(readingLog.at, gaveUpAt))
    : undefined
  const [latest, previous] = await tx.select({ page: readingLog.endPage, percent: readingLog.savedPercent })
    .from(readingLog)
    .where(and(eq(readingLog.userBookId, reading.id), isNotNull(readingLog.placedAt), movesBook))
    .orderBy(desc(readingLog.placedAt), desc(readingLog.endPage)).limit(2)
  if (!latest) return {}
  // Without a page count, a new page replaces the percentage, and vice versa. If the reader then resets the new
  // position to 0, the replaced one applies again.
  const replacedOtherUnit = !reading.pageTotal && previous && (previous.percent === null) !== (latest.percent === null)
  const isResetToZero = !latest.page && !latest.percent
  return positionChange(reading, replacedOtherUnit && isResetToZero ? previous : latest)
}
