import { daysBetween } from '@contract/days'
import type { Day } from '@contract/records'
import { now } from '../clock'
import type { ImportedRow } from '../db/schema'
import { statusChange, blankReading } from '../library/readingChanges'
import {
  addReviewsOfUnreadRows, areNear, collectReadings, isOver, isRoundedFrom, mergeImportedFields, statusIgnoringPause,
  type ImportedReading, type ReadingFacts,
} from './importedReadings'

/** Merges the readings of a work in a file into the stored ones. `earlierRows` are rows that were added before. */
export function mergeReadings(stored: ReadingFacts[], newRows: ImportedRow[], earlierRows: ImportedRow[] = []) {
  const imported = collectReadings(newRows, earlierRows)
  const matches = matchReadings(stored, imported)
  const unmatched = imported.filter(reading => reading.isFromNewRow && !matches.includes(reading))
  const isLatestMatched = matches.at(-1) !== undefined
  const continuation = isLatestMatched ? undefined : findContinuation(stored, unmatched)
  const updatedReadings = stored.map((reading, index) => {
    const match = matches[index]
    const isLatest = index === stored.length - 1
    if (isLatest && continuation) return continueReading(reading, continuation)
    return match?.isFromNewRow ? mergeImportedFields(reading, match) : reading
  })

  // If Ruvo had the book before this file, DNF readings aren't added, and unfinished ones only as a reread. So a
  // book that was read in 2025 gets no second reading if the file has a DNF of 2019.
  const hasReadingsFromElsewhere = matches.some(match => !match?.isFromEarlierRow)
  const newReadings = unmatched.filter(reading => reading !== continuation)
    .filter(reading => !hasReadingsFromElsewhere || reading.status === 'read')
  const readings = applyCurrentReread(insertByDate(updatedReadings, newReadings), imported)
  return addReviewsOfUnreadRows(readings, newRows)
}

/** Adds or continues an unfinished reread in the file: the book was read in 2024, and is now being read again. */
function applyCurrentReread(readings: ReadingFacts[], imported: ImportedReading[]): ReadingFacts[] {
  const reread = imported.findLast(reading =>
    reading.isFromNewRow && !isOver(reading) && isReread(reading, readings, imported))
  const latest = readings.at(-1)
  if (!reread || !latest) return readings
  if (isOver(latest)) return insertByDate(readings, [reread])

  // A start date shows that the reader moved the book back to the TBR in Ruvo, so the status in the file is outdated.
  const awaitsReread = latest.status === 'tbr' && !latest.startedOn
  const hasRereadBegun = awaitsReread && reread.status !== 'tbr'
  return hasRereadBegun ? [...readings.slice(0, -1), continueReading(latest, reread)] : readings
}

/** Whether an unfinished reading is a reread, and not an outdated state of a reading that has ended since. */
function isReread({ startedOn }: ReadingFacts, readings: ReadingFacts[], imported: ReadingFacts[]): boolean {
  const endedReadings = readings.filter(isOver)
  const lastEnded = endedReadings.at(-1)
  if (!lastEnded) return false
  // If the file also has the last finish, it is newer than that finish, so its unfinished reading is a reread:
  // the book was read in 2024 in Ruvo, and in the file it was read in 2024 and is being read now.
  const hasLastFinish = imported.some(({ status, importedEndDays: [finishDay] }) =>
    status === 'read' && finishDay && lastEnded.importedEndDays.includes(finishDay))
  // A reading that was started after all others had ended is a reread, too: read in 2024, and being read since 2025.
  return hasLastFinish || (startedOn !== null && endedReadings.every(reading => endedBefore(reading, startedOn)))
}

/** Whether a reading certainly ended before this day. A finished book without a date may have been finished later. */
function endedBefore({ status, startedOn, finishedOn, gaveUpOn, importedEndDays }: ReadingFacts, day: Day): boolean {
  if (status === 'read' && !finishedOn) return false
  return [startedOn, finishedOn, gaveUpOn, ...importedEndDays].every(date => !date || date < day)
}

/** Returns the imported reading that matches each stored one. The pairs with the closest dates are matched first. */
function matchReadings(stored: ReadingFacts[], imported: ImportedReading[]): (ImportedReading | undefined)[] {
  const possiblePairs = stored.flatMap((storedReading, storedIndex) =>
    imported.flatMap(importedReading => {
      const distance = distanceBetween(storedReading, importedReading)
      return distance === undefined ? [] : [{ storedIndex, importedReading, distance }]
    }))
  // If several pairs are equally close, the latest comes first.
  const closestFirst = possiblePairs.reverse().sort((a, b) => a.distance - b.distance)
  const matches = stored.map((): ImportedReading | undefined => undefined)
  for (const { storedIndex, importedReading } of closestFirst) {
    const isEitherMatched = matches[storedIndex] !== undefined || matches.includes(importedReading)
    if (!isEitherMatched) matches[storedIndex] = importedReading
  }
  return matches
}

/** Days that are added to the distance of uncertain matches, so that they rank behind those with nearby dates. */
const penalties = { nearOldDate: 50, unknownDate: 100, otherStatus: 1000, unknownOrder: 1_000_000 }

/** Returns how far apart two readings are in days, or undefined if they can't be the same one. */
function distanceBetween(stored: ReadingFacts, imported: ReadingFacts): number | undefined {
  const [importedEnd] = imported.importedEndDays
  // The reader may have corrected the finish date in Ruvo, from 2014 to 2025, while the file still has the old one.
  if (importedEnd && stored.importedEndDays.includes(importedEnd)) return 0
  if (!isOver(stored)) return statusIgnoringPause(stored) === statusIgnoringPause(imported) ? 0 : undefined
  return isOver(imported) ? distanceBetweenEnds(stored, imported) : distanceToOutdated(stored, imported)
}

/**
 * Compares a reading that is over with one that the file, which may be older, still has as unfinished: the book was
 * read from April to May in Ruvo, and is being read since April in the file.
 */
function distanceToOutdated(stored: ReadingFacts, { startedOn }: ReadingFacts): number {
  const end = endOf(stored)
  if (!startedOn || !end || startedOn > end) return penalties.unknownOrder
  return penalties.otherStatus + (startedOn === stored.startedOn ? 0 : daysBetween(startedOn, end))
}

function distanceBetweenEnds(stored: ReadingFacts, imported: ReadingFacts): number | undefined {
  const storedEnd = endOf(stored)
  const [importedEnd] = imported.importedEndDays
  const statusPenalty = stored.status === imported.status ? 0 : penalties.otherStatus
  // If both dates are unknown, the readings are probably the same, rather than one of them a later reread.
  if (!importedEnd && !storedEnd) return statusPenalty
  // If one of the dates is unknown, the readings may be the same: read on an unknown day, and read in 2024.
  if (!importedEnd || !storedEnd) return penalties.unknownDate + statusPenalty
  // The end dates of one reading may differ by some days, such as 1 and 3 May, and those of a DNF book by any number.
  const areBothDnf = stored.status === 'dnf' && imported.status === 'dnf'
  if (areBothDnf || areNear(importedEnd, storedEnd)) {
    return Math.abs(daysBetween(importedEnd, storedEnd)) + statusPenalty
  }
  // The reader may have corrected the finish date in Ruvo, from 1 May 2014 to 2025, while the file has 3 May 2014.
  const wasCorrected = !stored.importedEndDays.includes(storedEnd)
  const isNearOldDate = stored.importedEndDays.some(oldEnd => areNear(importedEnd, oldEnd))
  return wasCorrected && isNearOldDate ? penalties.nearOldDate + statusPenalty : undefined
}

function endOf({ status, finishedOn, importedEndDays, gaveUpOn, addedOn }: ReadingFacts): Day | null {
  return status === 'dnf' ? importedEndDays[0] ?? gaveUpOn ?? addedOn : finishedOn
}

/** Finds the imported reading that continues the latest stored one, such as its finish. */
function findContinuation(stored: ReadingFacts[], imported: ImportedReading[]): ImportedReading | undefined {
  const latest = stored.at(-1)
  if (!latest || isOver(latest)) return undefined
  // A book in progress is only continued by its end: being read since March, finished in April.
  if (latest.status !== 'tbr') return imported.find(candidate => isEndOf(latest, candidate))
  // Any reading continues a TBR book. But if the book is there for a reread, a finish may be an earlier one: it was
  // read in 2024 and is on the TBR again, while the file has it as read in 2019.
  const latestImported = imported.at(-1)
  const isForReread = stored.length > 1
  const isEarlierFinish = isForReread && latestImported?.status === 'read' && !isEndOf(latest, latestImported)
  return isEarlierFinish ? undefined : latestImported
}

function isEndOf(reading: ReadingFacts, { status, importedEndDays: [endDay] }: ReadingFacts): boolean {
  const { addedOn, startedOn, notReadSinceImport = false } = reading
  // A reading that ended before the stored one was started or added is an earlier one: being read since March, and
  // read in February.
  const endedSinceStart = endDay !== undefined && endDay >= (addedOn ?? '') && endDay >= (startedOn ?? '')
  // Without a date, a finish only counts for an imported book in which the reader hasn't read since.
  if (status === 'read') return endDay ? endedSinceStart : notReadSinceImport
  if (status !== 'dnf' || !notReadSinceImport) return false
  // Without a date, a DNF may be outdated if the book has a start date: the reader may have resumed it on that day.
  return endDay ? endedSinceStart : !startedOn
}

/** Gives a reading the status of its continuation. On the TBR, a start date is from an abandoned attempt. */
function continueReading(reading: ReadingFacts, continuation: ReadingFacts): ReadingFacts {
  const startedOn = reading.status === 'tbr' ? null : reading.startedOn
  // Ratings from before the book was finished are replaced, unless the new one is the same without its half star.
  const isRatingOutdated = reading.notEditedSinceImport && !isRoundedFrom(continuation.rating, reading.rating)
  const rating = isRatingOutdated ? continuation.rating ?? reading.rating : reading.rating
  return mergeImportedFields({ ...reading, status: continuation.status, startedOn, rating }, continuation)
}

function insertByDate(readings: ReadingFacts[], added: ReadingFacts[]): ReadingFacts[] {
  if (!added.length) return readings
  return [...readings, ...added].sort((a, b) => sortKey(a).localeCompare(sortKey(b)))
    .map((reading, rereadIndex) => ({ ...reading, rereadIndex }))
}

const [beforeAllDates, afterAllDates] = ['', 'now']

function sortKey(reading: ReadingFacts): string {
  if (reading.status === 'read') return reading.finishedOn ?? reading.startedOn ?? beforeAllDates
  return (reading.status === 'dnf' && endOf(reading)) || afterAllDates
}

/** Returns the columns of a new reading. The reader's copy may have another number of pages than the work. */
export function newReadingColumns(reading: ReadingFacts, pages: number | null, today: Day) {
  const pageCount = reading.pageCount ?? pages
  const addedOn = reading.addedOn ?? today
  const addedAt = reading.addedOn ? new Date(`${addedOn}T12:00:00Z`) : now()
  return {
    ...statusChange({ ...blankReading, pageTotal: pageCount }, reading.status, addedOn),
    // Overwrites the dates set by `statusChange`, since made-up dates would distort the statistics.
    ...reading,
    addedOn, pageCount, toldDays: reading.importedEndDays, imported: true, createdAt: addedAt, updatedAt: addedAt,
  }
}
