import type { Day, Id } from '@contract/records'
import { now } from '../clock'
import type { ImportedRow, userBooks } from '../db/schema'
import { move, unmoved } from '../library/moves'

type Columns = typeof userBooks.$inferSelect
type Told = Pick<Columns, 'startedOn' | 'finishedOn' | 'rating' | 'format' | 'pageCount'> & { review: string | null }

/** A reading with all that a row can say of it. */
export interface Reading extends Told, Pick<Columns, 'status' | 'rereadIndex'> {
  /** Left out until it stands on the shelves. */
  id?: Id
  addedOn: Day | null
  /** An import brought it, and nothing has been read in it since. */
  untouched?: boolean
}

/**
 * A work that stood on the shelves before: what it has stays, and what is empty is filled. A book that waited or was
 * being read goes on when the rows know more of it.
 */
export function complete(known: Reading[], rows: ImportedRow[]): Reading[] {
  const told = addReadings([], rows)
  const { completed, news } = fill(known, told)
  const newest = completed.pop()
  const latest = told.at(-1)
  if (!newest || !latest) return known

  // Two services may have noted other days for one reading.
  const isToldOtherwise = isOver(newest) && news.length === told.length
  if (isToldOtherwise) return [...completed, filled(newest, { ...latest, startedOn: null, finishedOn: null })]
  const isTakenUp = newest.status === 'tbr' && (latest.status !== 'read' || !completed.length)
  const goesOn = news.includes(latest) && (isTakenUp || isEndOf(newest, latest))
  const others = news.filter(each => each.status === 'read' && !(goesOn && each === latest))
  return join([...completed, goesOn ? moved(newest, latest) : newest], others)
}

/** Fills each reading from the one that tells of it, and answers those that tell of none. */
function fill(known: Reading[], told: Reading[]) {
  const completed = [...known]
  const untold = new Set(known.keys())
  const news = told.toReversed().filter(each => {
    const alike = [...untold].filter(at => isSame(known[at]!, each))
    const at = alike.findLast(place => known[place]?.finishedOn === each.finishedOn) ?? alike.at(-1)
    if (at === undefined) return true
    untold.delete(at)
    completed[at] = filled(known[at]!, each)
    return false
  })
  return { completed, news }
}

/** Whether a finish belongs to the book that is being read, and not to a time before it came onto the shelf. */
function isEndOf({ status, addedOn, startedOn, untouched }: Reading, { status: told, finishedOn }: Reading): boolean {
  if (told !== 'read' || isOver({ status })) return false
  return finishedOn ? finishedOn >= (addedOn ?? '') && finishedOn >= (startedOn ?? '') : Boolean(untouched)
}

/** What a book on the pile has of an earlier start is past. */
const moved = (reading: Reading, to: Reading): Reading =>
  filled({ ...reading, status: to.status, ...reading.status === 'tbr' && { startedOn: null } }, to)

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
  return join(readings.slice(0, known.length), readings.slice(known.length))
}

/** Puts more readings among those of a work, the earliest first. */
function join(readings: Reading[], more: Reading[]): Reading[] {
  if (!more.length) return readings
  return [...readings, ...more].sort((a, b) => order(a).localeCompare(order(b)))
    .map((reading, rereadIndex) => ({ ...reading, rereadIndex }))
}

/** The readings that a row tells of, the earliest first: a book may have been read, and be read once more. */
function readingsOf({ status, readings, addedOn, format, pages, rating, review }: ImportedRow): Reading[] {
  const finished = readings.filter(range => range.finishedOn)
  const begun = readings.find(range => !range.finishedOn)?.startedOn ?? null
  // The last days of a book that was given up are those of giving up.
  const startedOn = status === 'dnf' ? begun ?? finished.pop()?.startedOn ?? null : begun
  const told = [
    ...finished.map(range => ({ ...range, status: 'read' as const })),
    ...status !== 'read' || !finished.length ? [{ status, startedOn, finishedOn: null }] : [],
  ]
  // Stars and review belong to the last one that came to an end, and to no book that still waits.
  const reviewed = told.findLast(isOver) ?? told.findLast(reading => reading.status !== 'tbr')
  return told.map((reading, rereadIndex) => ({
    ...reading, rereadIndex, addedOn, format, pageCount: pages ?? null,
    ...reading === reviewed ? { rating, review: review || null } : { rating: null, review: null },
  }))
}

const isOver = ({ status }: Pick<Reading, 'status'>) => status === 'read' || status === 'dnf'

const isSame = (a: Reading, b: Reading) =>
  shelfOf(a) === shelfOf(b) && (!a.finishedOn || !b.finishedOn || a.finishedOn === b.finishedOn)

const shelfOf = ({ status }: Reading) => status === 'paused' ? 'reading' : status

/** What is empty gets its value, and nothing is overwritten. */
function filled(known: Reading, { startedOn, finishedOn, rating, format, pageCount, review }: Told): Reading {
  const days = { startedOn: known.startedOn ?? startedOn, finishedOn: known.finishedOn ?? finishedOn }
  const isPossible = !days.startedOn || !days.finishedOn || days.startedOn <= days.finishedOn
  return {
    ...known, ...isPossible && days,
    rating: known.rating ?? rating, format: known.format ?? format, pageCount: known.pageCount ?? pageCount,
    review: known.review ?? (review || null),
  }
}

/** What is still going on is the newest, and a finished book without a day the oldest. */
function order({ status, startedOn, finishedOn }: Reading): string {
  if (status === 'read') return finishedOn ?? startedOn ?? ''
  return status === 'dnf' && startedOn ? startedOn : 'now'
}

/** A new reading as it is stored. The reader's copy may have other pages than the work. */
export function columnsOf(reading: Reading, pages: number | null, today: Day) {
  const pageCount = reading.pageCount ?? pages
  const addedOn = reading.addedOn ?? today
  const addedAt = reading.addedOn ? new Date(`${addedOn}T12:00:00Z`) : now()
  return {
    ...move({ ...unmoved, pageTotal: pageCount }, reading.status, addedOn),
    // What the file doesn't say stays open: a day that is made up would stand in every statistic.
    ...reading,
    addedOn,
    pageCount,
    imported: true,
    createdAt: addedAt,
    updatedAt: addedAt,
  }
}
