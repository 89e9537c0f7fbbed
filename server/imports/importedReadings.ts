import { daysBetween } from '@contract/days'
import type { Day, Id } from '@contract/records'
import type { ImportedRow, userBooks } from '../db/schema'

type Columns = typeof userBooks.$inferSelect

/** A reading with all that a row can say of it. */
export interface ReadingFacts extends Pick<Columns,
  'status' | 'startedOn' | 'finishedOn' | 'toldDays' | 'rating' | 'format' | 'pageCount' | 'rereadIndex'> {
  /** Left out until it stands on the shelves. */
  id?: Id
  review: string | null
  addedOn: Day | null
  gaveUpOn?: Day | null
  /** An import brought it, and nothing has been read in it since. */
  untouched?: boolean
}

export interface ImportedReading extends ReadingFacts {
  /** A row that is being added tells of it, ... */
  isNew?: boolean
  /** ... or one that was added before. */
  isEarlier?: boolean
}

export const isOver = ({ status }: Pick<ReadingFacts, 'status'>) => status === 'read' || status === 'dnf'

export const shelfOf = ({ status }: Pick<ReadingFacts, 'status'>) => status === 'paused' ? 'reading' : status

/** So many days may lie between what the reader and two services say of one reading. */
const nearby = 31
export const areNear = (day: Day, other: Day) => Math.abs(daysBetween(day, other)) <= nearby

/** More often than anybody reads a book. A file that tells of thousands would hold up everybody else. */
const mostReadings = 100

/**
 * The readings that rows of one file tell of. A book may have been read in two editions, so each row has its own; one
 * that says nothing new only fills what is empty.
 */
export function readingsFromRows(rows: ImportedRow[], earlier: ImportedRow[]): ImportedReading[] {
  const readings: ImportedReading[] = []
  const all = [...earlier.map(row => ({ row, isEarlier: true })), ...rows.map(row => ({ row, isNew: true }))]
  // The pile says nothing new of a book that has been read.
  for (const { row, ...source } of all.sort((a, b) => Number(a.row.status === 'tbr') - Number(b.row.status === 'tbr'))) {
    const others = readings.length
    for (const told of readingsOf(row)) {
      const at = readings.findIndex((other, place) => place < others && (row.status === 'tbr' || isSame(other, told)))
      const other = readings[at]
      if (other) readings[at] = { ...fillMissingFields(other, told), ...source }
      else if (readings.length < mostReadings) readings.push({ ...told, ...source })
    }
  }
  return readings
}

function isSame(a: ReadingFacts, b: ReadingFacts): boolean {
  const [[day], [other]] = [a.toldDays, b.toldDays]
  return shelfOf(a) === shelfOf(b) && (!day || !other || day === other)
}

/** The earliest first: a book may have been read, and be read once more. */
function readingsOf({ status, readings, addedOn, format, pages, rating, review }: ImportedRow): ReadingFacts[] {
  const finished = readings.flatMap(({ startedOn, finishedOn }) =>
    finishedOn ? [{ status: 'read' as const, startedOn, finishedOn, toldDays: [finishedOn] }] : [])
  const begun = readings.find(range => !range.finishedOn)
  // The last days of a book that was given up are those of giving up.
  const givenUp = status === 'dnf' && !begun ? finished.pop() : undefined
  const { startedOn = null } = begun ?? givenUp ?? {}
  const told = [
    ...finished,
    ...status !== 'read' || !finished.length
      ? [{ status, startedOn, finishedOn: null, toldDays: givenUp?.toldDays ?? [] }] : [],
  ]
  // Stars and review belong to the last one that came to an end, and to no book that still waits.
  const reviewed = told.findLast(isOver) ?? told.findLast(reading => reading.status !== 'tbr')
  return told.map((reading, rereadIndex) => ({
    ...reading, rereadIndex, addedOn, format, pageCount: pages ?? null,
    ...reading === reviewed ? { rating, review: review || null } : { rating: null, review: null },
  }))
}

/** What is empty gets its value, and nothing is overwritten. */
export function fillMissingFields<T extends ReadingFacts>(known: T, told: ReadingFacts): T {
  const toldDays = [...new Set([...known.toldDays, ...told.toldDays])]
  // The stars of a finished book say nothing of one that was put back.
  if (isOver(told) && !isOver(known)) return { ...known, toldDays }
  // Goodreads knows no pause. Whoever has gone on since has got a start by it.
  const isPaused = known.untouched && !known.startedOn && known.status === 'reading' && told.status === 'paused'
  return {
    ...known, toldDays, ...filledDays(known, told), ...isPaused && { status: told.status },
    rating: known.rating ?? told.rating, format: known.format ?? told.format,
    pageCount: known.pageCount ?? told.pageCount, review: known.review ?? (told.review || null),
  }
}

function filledDays(known: ReadingFacts, told: ReadingFacts): Partial<ReadingFacts> {
  if (shelfOf(known) !== shelfOf(told)) {
    // A service that doesn't know the end may know how it began.
    const end = known.finishedOn ?? known.toldDays[0] ?? known.gaveUpOn
    const { startedOn } = told
    return !known.startedOn && !isOver(told) && startedOn && end && startedOn <= end ? { startedOn } : {}
  }
  // A day that was told before, and is gone, was taken away.
  const isGone = known.toldDays.some(day => day === told.finishedOn)
  // The start that goes with a wrong end is wrong, too.
  const isPutRight = known.finishedOn && told.finishedOn && !areNear(known.finishedOn, told.finishedOn)
  const startedOn = known.startedOn ?? (isPutRight ? null : told.startedOn)
  const finishedOn = known.finishedOn ?? (isGone ? null : told.finishedOn)
  return startedOn && finishedOn && startedOn > finishedOn ? {} : { startedOn, finishedOn }
}
