import type { Day, Id } from '@contract/records'
import { now } from '../clock'
import type { ImportedRow, userBooks } from '../db/schema'
import { move, unmoved } from '../library/moves'

type Columns = typeof userBooks.$inferSelect
type Told = Pick<Columns, 'startedOn' | 'finishedOn' | 'rating' | 'format'> & { review: string | null }

/** A reading with all that a row can say of it. */
export interface Reading extends Told, Pick<Columns, 'status' | 'rereadIndex'> {
  /** Left out until it stands on the shelves. */
  id?: Id
  addedOn: Day | null
}

/** A work that stood on the shelves before: its newest reading keeps its status and all that it has. */
export function complete(known: Reading[], rows: ImportedRow[]): Reading[] {
  const earlier = known.slice(0, -1)
  return [...earlier, ...known.slice(-1).map(reading => rows.reduce((newest, row) => {
    const readings = readingsOf(row)
    const told = readings.findLast(each => isSame(newest, each))
    // The stars of an earlier reading are not those of the newest.
    if (!told && earlier.some(other => readings.some(each => isSame(other, each)))) return newest
    const { startedOn = null, finishedOn = null } = told ?? {}
    return filled(newest, { ...row, startedOn, finishedOn })
  }, reading))]
}

/** More often than anybody reads a book. A file that tells of thousands would hold up everybody else. */
const mostReadings = 100

/**
 * The readings of a work with those that rows tell of, the earliest first. A book may have been read in two editions,
 * so each row has its own; one that says nothing new only fills what is empty.
 */
export function addReadings(known: Reading[], rows: ImportedRow[]): Reading[] {
  const readings = [...known]
  // The pile says nothing new of a book that has been read.
  for (const row of [...rows].sort((a, b) => Number(a.status === 'tbr') - Number(b.status === 'tbr'))) {
    const others = readings.length
    for (const told of readingsOf(row)) {
      const at = readings.findIndex((other, place) => place < others && (row.status === 'tbr' || isSame(other, told)))
      const other = readings[at]
      if (other) readings[at] = filled(other, told)
      else if (readings.length < mostReadings) readings.push(told)
    }
  }
  if (readings.length === known.length) return readings
  return readings.sort((a, b) => order(a).localeCompare(order(b)))
    .map((reading, rereadIndex) => ({ ...reading, rereadIndex }))
}

/** The readings that a row tells of, the earliest first: a book may have been read, and be read once more. */
function readingsOf({ status, readings, addedOn, format, rating, review }: ImportedRow): Reading[] {
  const finished = readings.filter(range => range.finishedOn)
  const begun = readings.find(range => !range.finishedOn)?.startedOn ?? null
  // The last days of a book that was given up are those of giving up.
  const startedOn = status === 'dnf' ? begun ?? finished.pop()?.startedOn ?? null : begun
  const told = [
    ...finished.map(range => ({ ...range, status: 'read' as const })),
    ...status !== 'read' || !finished.length ? [{ status, startedOn, finishedOn: null }] : [],
  ]
  return told.map((reading, rereadIndex) => ({
    ...reading, rereadIndex, addedOn, format,
    // They belong to the newest.
    ...rereadIndex === told.length - 1 ? { rating, review: review || null } : { rating: null, review: null },
  }))
}

const isSame = (a: Reading, b: Reading) =>
  a.status === b.status && (!a.finishedOn || !b.finishedOn || a.finishedOn === b.finishedOn)

/** What is empty gets its value, and nothing is overwritten. */
function filled(known: Reading, { startedOn, finishedOn, rating, format, review }: Told): Reading {
  const days = { startedOn: known.startedOn ?? startedOn, finishedOn: known.finishedOn ?? finishedOn }
  const isPossible = !days.startedOn || !days.finishedOn || days.startedOn <= days.finishedOn
  return {
    ...known, ...isPossible && days,
    rating: known.rating ?? rating, format: known.format ?? format, review: known.review ?? (review || null),
  }
}

/** What is still going on is the newest, and a finished book without a day the oldest. */
function order({ status, startedOn, finishedOn }: Reading): string {
  if (status === 'read') return finishedOn ?? startedOn ?? ''
  return status === 'dnf' && startedOn ? startedOn : 'now'
}

/** A new reading as it is stored. */
export function columnsOf(reading: Reading, pages: number | null, today: Day) {
  const addedOn = reading.addedOn ?? today
  const addedAt = reading.addedOn ? new Date(`${addedOn}T12:00:00Z`) : now()
  return {
    ...move({ ...unmoved, pageTotal: pages }, reading.status, addedOn),
    // What the file doesn't say stays open: a day that is made up would stand in every statistic.
    ...reading,
    addedOn,
    pageCount: pages,
    imported: true,
    createdAt: addedAt,
    updatedAt: addedAt,
  }
}
