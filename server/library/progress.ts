import { randomUUID } from 'node:crypto'
import { addDays } from '@contract/days'
import type { Day, Id, ProgressResult } from '@contract/records'
import type { Progress } from '@contract/requests/library'
import { awardBadges } from '../badges/award'
import type { ChangeKind } from '../badges/badgeFigures'
import { todayIn, now, utcDay } from '../clock'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import type { Reader } from '../http/access'
import { loadCalendar, awardStamps } from '../streak'
import { isNewPosition, latestPositionChange, percentWithoutPage, timeOfPosition } from './positions'
import { statusChange, positionChange, type ReadingChange, type ReadingPosition, type Reading } from './readingChanges'
import { libraryTransaction, requireOwnReading, saveReading, loadUserBook } from './readings'

/** Reading a TBR or paused book changes its status to `reading`. */
export function statusChangeOnProgress(reading: Reading, today: string): ReadingChange {
  return reading.status === 'tbr' || reading.status === 'paused' ? statusChange(reading, 'reading', today) : {}
}

/** New log entries of a finished book also affect bingo cards, which have a square for books read at night. */
export function changeKindsFor({ status }: Reading): ChangeKind[] {
  return status === 'read' ? ['log', 'books'] : ['log']
}

/** The device's date, however old, since progress may arrive late. Today if the device's clock is days ahead. */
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

export function logProgress(db: Db, reader: Reader, id: Id, input: Progress): Promise<ProgressResult> {
  const { minutes } = input
  const day = dayOfReading(reader, input.localDate)
  return libraryTransaction(db, reader.id, async tx => {
    const reading = await requireOwnReading(tx, reader.id, id)
    const reportedAt = input.at ? new Date(Math.min(Date.parse(input.at), Number(now()))) : undefined
    const readAt = reportedAt ?? now()
    const lastReadAt = laterDate(reading.lastReadAt, readAt)
    const position = positionToSave(reading, input)
    // Progress that arrives after later reading may have been the first to reach its page.
    const mayBeFirstAtPage = lastReadAt > readAt && position.page !== null
    const isNew = isNewPosition(reading, position) || mayBeFirstAtPage
    if (minutes || isNew) {
      const entryId = input.id ?? randomUUID()
      const [addedEntry] = await tx.insert(readingLog).values({
        id: entryId, userId: reader.id, userBookId: id, timed: false, day, seconds: minutes * 60, at: readAt,
        startPage: reading.progressPage, savedPage: position.page, savedPercent: position.percent,
        placedAt: isNew ? await timeOfPosition(tx, reading, entryId, position, reportedAt) : null,
      }).onConflictDoNothing().returning({ id: readingLog.id })
      const isAlreadySaved = !addedEntry
      if (isAlreadySaved) return loadProgressResult(tx, reader.id, id, day)
    }
    const newPosition = isNew ? await latestPositionChange(tx, reading) : positionChange(reading, position)
    await saveReading(tx, reading, { ...statusChangeOnProgress(reading, day), ...newPosition, lastReadAt })
    await awardStamps(tx, reader.id, day)
    await awardBadges(tx, reader.id, { today: day, changed: changeKindsFor(reading), userBookId: id })
    return loadProgressResult(tx, reader.id, id, day)
  })
}

export async function loadProgressResult(tx: Db, reader: Id, id: Id, today: string): Promise<ProgressResult> {
  const book = await loadUserBook(tx, reader, id)
  return { userBook: book.parse(), today: (await loadCalendar(tx, reader, today)).status(today) }
}
