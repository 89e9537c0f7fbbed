import { randomUUID } from 'node:crypto'
import { addDays } from '@contract/days'
import type { Day, Id, ProgressResult } from '@contract/records'
import type { Progress } from '@contract/requests/library'
import { awardBadges } from '../badges/award'
import type { ChangeKind } from '../badges/badgeFigures'
import { ago, todayIn, minuteMs, now, utcDay } from '../clock'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import type { Reader } from '../http/access'
import { loadCalendar, awardStamps } from '../streak'
import { isNewPosition, latestPositionChange, percentWithoutPage, choosePositionTime } from './positions'
import { statusChange, positionChange, type ReadingChange, type ReadingPosition, type Reading } from './readingChanges'
import { libraryTransaction, requireOwnReading, saveReading, loadUserBook } from './readings'

/**
 * Reading a TBR or paused book changes its status to `reading`. If a paused book was changed after `readAt`, it stays
 * paused, because the reader may have paused it only then.
 */
export function statusChangeOnProgress(reading: Reading, readAt: Date, today: string): ReadingChange {
  const resumesBook = reading.status === 'paused' && readAt >= reading.updatedAt
  return reading.status === 'tbr' || resumesBook ? statusChange(reading, 'reading', today) : {}
}

/** Returns when the reading ended. `deviceTime` is only used without an age, since the device's clock may be wrong. */
export const endOfReading = (deviceTime: Date, ageMs?: number) => ageMs === undefined ? deviceTime : ago(ageMs)

/**
 * Saves what a log entry changes in its book. The `updatedAt` of a paused book counts as the time of its pause, so it
 * only changes if the entry resumes the book.
 */
export async function saveReadingKeepingPauseTime(tx: Db, reading: Reading, change: ReadingChange) {
  const staysPaused = reading.status === 'paused' && !change.status
  await saveReading(tx, reading, staysPaused ? { ...change, updatedAt: reading.updatedAt } : change)
}

/** New log entries of a finished book also affect bingo cards, which have a square for books read at night. */
export function changeKindsFor({ status }: Reading): ChangeKind[] {
  return status === 'read' ? ['log', 'books'] : ['log']
}

/** Returns the device's date, even an old one, since progress may arrive late. A date days ahead becomes today. */
export function dayOfReading({ timeZone }: Reader, localDate: Day): Day {
  return localDate > addDays(utcDay(), 1) ? todayIn(timeZone) : localDate
}

function positionToSave(reading: Reading, input: Progress): ReadingPosition {
  const { page = null } = input
  const percent = percentWithoutPage(reading, page, input.percent)
  // A finished book is shown on its last page, so that page or a later one isn't a new position.
  const isAtEnd = reading.status === 'read' && page !== null
    && (page === reading.progressPage || page >= (reading.pageTotal ?? Infinity))
  const hasOnlyPercent = !page && percent !== null
  return { page: isAtEnd || hasOnlyPercent ? null : page, percent }
}

export const laterDate = (date: Date | null, other: Date): Date => date && date > other ? date : other

export function logProgress(db: Db, reader: Reader, userBookId: Id, input: Progress): Promise<ProgressResult> {
  const day = dayOfReading(reader, input.localDate)
  return libraryTransaction(db, reader.id, async tx => {
    const reading = await requireOwnReading(tx, reader.id, userBookId)
    const isFirstAttempt = await saveProgress(tx, reading, input, day)
    if (isFirstAttempt) {
      await awardStamps(tx, reader.id, day)
      await awardBadges(tx, reader.id, { today: day, changed: changeKindsFor(reading), userBookId })
    }
    return loadProgressResult(tx, reader.id, userBookId, day)
  })
}

/** Returns false for a retry whose log entry is already saved. */
async function saveProgress(tx: Db, reading: Reading, input: Progress, day: Day): Promise<boolean> {
  const reportedAt = input.at ? new Date(Math.min(Date.parse(input.at), Number(now()))) : undefined
  // Apps only leave out `at` if the progress is less than a minute old.
  const ageMs = reportedAt ? 0 : Math.min(input.ageMs ?? 0, minuteMs)
  const readAt = reportedAt ?? ago(ageMs)
  const lastReadAt = laterDate(reading.lastReadAt, readAt)
  const position = positionToSave(reading, input)
  // Late progress may have been the first to reach its page, so it counts even if the book is further on now.
  const hasLatePage = lastReadAt > readAt && position.page !== null
  const hasNewPosition = isNewPosition(reading, position) || hasLatePage
  if (input.minutes || hasNewPosition) {
    const id = input.id ?? randomUUID()
    const placedAt = hasNewPosition ? await choosePositionTime(tx, reading, { id, position, reportedAt, ageMs }) : null
    const [addedEntry] = await tx.insert(readingLog).values({
      id, day, seconds: input.minutes * 60, at: readAt, placedAt, userId: reading.userId, userBookId: reading.id,
      timed: false, startPage: reading.progressPage, savedPage: position.page, savedPercent: position.percent,
    }).onConflictDoNothing().returning({ id: readingLog.id })
    const isRetry = !addedEntry
    if (isRetry) return false
  }
  const positionColumns = hasNewPosition ? await latestPositionChange(tx, reading) : positionChange(reading, position)
  const statusColumns = statusChangeOnProgress(reading, endOfReading(readAt, input.ageMs), day)
  await saveReadingKeepingPauseTime(tx, reading, { ...statusColumns, ...positionColumns, lastReadAt })
  return true
}

export async function loadProgressResult(tx: Db, reader: Id, id: Id, today: string): Promise<ProgressResult> {
  const book = await loadUserBook(tx, reader, id)
  return { userBook: book.parse(), today: (await loadCalendar(tx, reader, today)).status(today) }
}
