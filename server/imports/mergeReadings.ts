import { daysBetween } from '@contract/days'
import type { Day } from '@contract/records'
import { now } from '../clock'
import type { ImportedRow } from '../db/schema'
import { move, blankReading } from '../library/readingChanges'
import { areNear, fillMissingFields, isOver, shelfOf, readingsFromRows, type ReadingFacts, type ImportedReading } from './importedReadings'

/**
 * The readings of a work with those that rows of a file tell of, the earliest first. What stands on the shelves stays,
 * and what is empty there is filled; every other time that the book was finished is a reading of its own. `earlier` are
 * rows of the same file that were added before.
 */
export function mergeReadings(known: ReadingFacts[], rows: ImportedRow[], earlier: ImportedRow[] = []): ReadingFacts[] {
  const told = readingsFromRows(rows, earlier)
  const partners = pair(known, told)
  const readings = known.map((reading, at) => partners[at]?.isNew ? fillMissingFields(reading, partners[at]) : reading)
  const others = told.filter(each => each.isNew && !partners.includes(each))

  const newest = partners.at(-1) ? undefined : readings.at(-1)
  const next = newest && nextOf(newest, others, known.length === 1)
  if (next) readings.splice(-1, 1, moved(newest, next))

  // Of a book that was there before the file, only another finish is news, ...
  const isOfFile = partners.every(partner => partner?.isEarlier)
  const joined = join(readings, others.filter(each => each !== next && (isOfFile || each.status === 'read')))

  // ... and that it waits or is being read once more.
  const last = joined.at(-1)
  const again = told.findLast(each => each.isNew && !isOver(each) && isOnceMore(each, joined, told))
  if (again && last && isOver(last)) return join(joined, [again])
  // A start shows that it was put back onto the pile here.
  const isBegun = last?.status === 'tbr' && !last.startedOn && again && again.status !== 'tbr'
  return isBegun ? [...joined.slice(0, -1), moved(last, again)] : joined
}

/** Not what a file still says of a reading that has come to its end: it knows of the last end, too, or began since. */
function isOnceMore({ startedOn }: ReadingFacts, readings: ReadingFacts[], told: ReadingFacts[]): boolean {
  const ended = readings.filter(isOver)
  const isLast = ({ status, toldDays: [day] }: ReadingFacts) => status === 'read' && day && ended.at(-1)?.toldDays.includes(day)
  return ended.length > 0 && (told.some(isLast) || ended.every(each => startedOn !== null && isBefore(each, startedOn)))
}

/** Of a book that was read some day, nobody knows. */
const isBefore = ({ status, startedOn, finishedOn, gaveUpOn, toldDays }: ReadingFacts, day: Day) =>
  (finishedOn !== null || status === 'dnf') && [startedOn, finishedOn, gaveUpOn, ...toldDays].every(each => !each || each < day)

/** What the file says of each known reading. Each is paired once, the nearest first. */
function pair(known: ReadingFacts[], told: ImportedReading[]): (ImportedReading | undefined)[] {
  const near = known.flatMap((reading, at) => told.flatMap(each => {
    const distance = distanceOf(reading, each)
    return distance === undefined ? [] : [{ at, each, distance }]
  }))
  const partners = known.map((): ImportedReading | undefined => undefined)
  // Of several as near, the latest.
  for (const { at, each } of near.reverse().sort((a, b) => a.distance - b.distance)) {
    if (!partners[at] && !partners.includes(each)) partners[at] = each
  }
  return partners
}

/** Days beside one that was put right come behind all near ones, then those without a day, then another end or none. */
const [wasNear, noDay, otherEnd, farthest] = [50, 100, 1000, 1_000_000]

/** Undefined when they are two. */
function distanceOf(known: ReadingFacts, told: ReadingFacts): number | undefined {
  const [day] = told.toldDays
  // Whatever has been put right since.
  if (day && known.toldDays.includes(day)) return 0
  if (!isOver(known)) return shelfOf(known) === shelfOf(told) ? 0 : undefined
  const end = endOf(known)
  if (!isOver(told)) {
    const { startedOn } = told
    if (!startedOn || !end || startedOn > end) return farthest
    return startedOn === known.startedOn ? otherEnd : otherEnd + daysBetween(startedOn, end)
  }
  const isLike = known.status === told.status
  const more = isLike ? 0 : otherEnd
  const days = day && end ? Math.abs(daysBetween(day, end)) : noDay
  if (!day || !end || areNear(day, end) || (isLike && told.status === 'dnf')) return days + more
  // Of a day that was put right, another service may tell the one beside it.
  const isPutRight = !known.toldDays.includes(end)
  return isPutRight && known.toldDays.some(other => areNear(day, other)) ? wasNear + more : undefined
}

function endOf({ status, finishedOn, toldDays, gaveUpOn, addedOn }: ReadingFacts): Day | null {
  return status === 'dnf' ? toldDays[0] ?? gaveUpOn ?? addedOn : finishedOn
}

/** What has become of a book that waits or is being read. */
function nextOf(reading: ReadingFacts, told: ImportedReading[], isAlone: boolean): ImportedReading | undefined {
  const { status, addedOn, startedOn, untouched } = reading
  function isEnd({ status, toldDays: [day] }: ReadingFacts) {
    // Not a time before it came onto the shelf.
    const isSince = day && day >= (addedOn ?? '') && day >= (startedOn ?? '')
    if (status === 'read') return day ? isSince : untouched
    // Whoever takes up again what was given up gets a start by it.
    return status === 'dnf' && untouched && (day ? isSince : !startedOn)
  }
  if (isOver(reading)) return undefined
  if (status !== 'tbr') return told.find(isEnd)
  const latest = told.at(-1)
  return latest && (isAlone || latest.status !== 'read' || isEnd(latest)) ? latest : undefined
}

/** What a book on the pile has of an earlier start is past. */
const moved = (reading: ReadingFacts, to: ReadingFacts): ReadingFacts =>
  fillMissingFields({ ...reading, status: to.status, ...reading.status === 'tbr' && { startedOn: null } }, to)

/** Puts more readings among those of a work, the earliest first. */
function join(readings: ReadingFacts[], more: ReadingFacts[]): ReadingFacts[] {
  if (!more.length) return readings
  return [...readings, ...more].sort((a, b) => order(a).localeCompare(order(b)))
    .map((reading, rereadIndex) => ({ ...reading, rereadIndex }))
}

/** What is still going on is the newest, and a finished book without a day the oldest. */
function order(reading: ReadingFacts): string {
  if (reading.status === 'read') return reading.finishedOn ?? reading.startedOn ?? ''
  return (reading.status === 'dnf' && endOf(reading)) || 'now'
}

/** A new reading as it is stored. The reader's copy may have other pages than the work. */
export function newReadingColumns(reading: ReadingFacts, pages: number | null, today: Day) {
  const pageCount = reading.pageCount ?? pages
  const addedOn = reading.addedOn ?? today
  const addedAt = reading.addedOn ? new Date(`${addedOn}T12:00:00Z`) : now()
  return {
    ...move({ ...blankReading, pageTotal: pageCount }, reading.status, addedOn),
    // What the file doesn't say stays open: a day that is made up would stand in every statistic.
    ...reading,
    addedOn,
    pageCount,
    imported: true,
    createdAt: addedAt,
    updatedAt: addedAt,
  }
}
