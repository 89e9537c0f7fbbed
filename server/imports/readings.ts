import type { Day } from '@contract/records'
import { now } from '../clock'
import type { ImportedRow, userBooks } from '../db/schema'
import { move, unmoved, type Change } from '../library/moves'

type Range = ImportedRow['readings'][number]
type NewReading = Omit<typeof userBooks.$inferInsert, 'userId' | 'workId'>

/** The readings that a row tells of, the earliest first: a book may have been read, and be read once more. */
export function newReadings(row: ImportedRow, pages: number | null, today: Day): NewReading[] {
  const addedOn = row.addedOn ?? today
  const addedAt = row.addedOn ? new Date(`${row.addedOn}T12:00:00Z`) : now()
  const { finished, current } = tellApart(row)
  const readings = [
    ...finished.map(range => ({ ...range, status: 'read' as const })),
    ...current ? [{ ...current, status: row.status }] : [],
  ]
  return readings.map(({ status, startedOn, finishedOn }, rereadIndex) => ({
    ...move({ ...unmoved, pageTotal: pages }, status, addedOn),
    // What the file doesn't say stays open: a day that is made up would stand in every statistic.
    startedOn,
    finishedOn,
    status,
    rereadIndex,
    addedOn,
    pageCount: pages,
    format: row.format,
    imported: true,
    ...(rereadIndex === readings.length - 1 && { rating: row.rating }),
    createdAt: addedAt,
    updatedAt: addedAt,
  }))
}

/** Finished readings, and the one that stands on the shelf for another reason. */
function tellApart({ status, readings }: ImportedRow): { finished: Range[], current: Range | null } {
  const finished = readings.filter(range => range.finishedOn)
  const begun = readings.find(range => !range.finishedOn)?.startedOn ?? null
  if (status === 'read') {
    return { finished: finished.length ? finished : [{ startedOn: begun, finishedOn: null }], current: null }
  }
  // The last days of a book that was given up are those of giving up.
  const startedOn = status === 'dnf' ? begun ?? finished.pop()?.startedOn ?? null : begun
  return { finished, current: { startedOn, finishedOn: null } }
}

/** What a row adds to a book that stands on the shelves already: only what is empty there. */
export function whatIsMissing(reading: typeof userBooks.$inferSelect, row: ImportedRow): Change {
  const { startedOn, finishedOn } = reading
  const range = row.status === reading.status
    ? row.readings.findLast(each => !finishedOn || each.finishedOn === finishedOn) : undefined
  const change: Change = {
    ...(reading.rating === null && row.rating !== null && { rating: row.rating }),
    ...(reading.format === null && { format: row.format }),
    ...(!finishedOn && reading.status === 'read' && range?.finishedOn && { finishedOn: range.finishedOn }),
    ...(!startedOn && range?.startedOn && { startedOn: range.startedOn }),
  }
  const days = { startedOn, finishedOn, ...change }
  if (days.startedOn && days.finishedOn && days.startedOn > days.finishedOn) {
    delete change.startedOn
    delete change.finishedOn
  }
  return change
}

/** A file may hold two editions of one work. */
export function merged(first: ImportedRow, second: ImportedRow): ImportedRow {
  return {
    ...first,
    rating: first.rating ?? second.rating,
    review: first.review || second.review,
    readings: first.readings.length ? first.readings : second.readings,
  }
}
