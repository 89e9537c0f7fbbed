import { daysBetween } from '@contract/days'
import type { Day } from '@contract/records'
import { now } from '../clock'
import type { ImportedRow } from '../db/schema'
import { statusChange, blankReading } from '../library/readingChanges'
import { areNear, fillMissingFields, isOver, shelfOf, readingsFromRows, type ReadingFacts, type ImportedReading } from './importedReadings'

// Examples in the comments below: stored readings + readings in the file → result

/**
 * Merges the readings in a file's rows into the stored readings of a work, the earliest first. Stored values are kept,
 * and only missing ones are filled in. `earlierRows` are rows of the same file that were added before.
 */
export function mergeReadings(
  stored: ReadingFacts[], newRows: ImportedRow[], earlierRows: ImportedRow[] = [],
): ReadingFacts[] {
  const imported = readingsFromRows(newRows, earlierRows)
  const matches = matchReadings(stored, imported)
  const unmatched = imported.filter(reading => reading.isFromNewRow && !matches.includes(reading))

  const latest = stored.at(-1)
  const isLatestMatched = matches.at(-1) !== undefined
  const continuation = latest && !isLatestMatched ? findContinuation(latest, unmatched, stored.length === 1) : undefined
  const updatedReadings = stored.map((reading, index) => {
    const match = matches[index]
    if (continuation && reading === latest) return continueReading(reading, continuation)
    return match?.isFromNewRow ? fillMissingFields(reading, match) : reading
  })

  // If Ruvo had the book before the file, only finished readings are added: read 2025 + DNF 2019 → read 2025
  const isBookFromThisFile = matches.every(match => match?.isFromEarlierRow)
  const newReadings = unmatched.filter(reading => reading !== continuation)
    .filter(reading => isBookFromThisFile || reading.status === 'read')
  return addCurrentReread(insertByDate(updatedReadings, newReadings), imported)
}

/** Adds a reread that is on the TBR or in progress: read 2024 + read 2024, reading → read 2024, reading */
function addCurrentReread(readings: ReadingFacts[], imported: ImportedReading[]): ReadingFacts[] {
  const reread = imported.findLast(reading =>
    reading.isFromNewRow && !isOver(reading) && isReread(reading, readings, imported))
  const latest = readings.at(-1)
  if (!reread || !latest) return readings
  if (isOver(latest)) return insertByDate(readings, [reread])

  // read 2024, TBR + reading since 2025 → read 2024, reading
  // A start date shows that the reader moved the book back to the TBR in Ruvo, so the file is outdated.
  const awaitsReread = latest.status === 'tbr' && !latest.startedOn
  const hasRereadBegun = reread.status !== 'tbr'
  if (!awaitsReread || !hasRereadBegun) return readings
  return [...readings.slice(0, -1), continueReading(latest, reread)]
}

/** Whether an unfinished reading is a reread, and not an outdated state of a reading that has ended since. */
function isReread({ startedOn }: ReadingFacts, readings: ReadingFacts[], imported: ReadingFacts[]): boolean {
  const endedReadings = readings.filter(isOver)
  const lastEnded = endedReadings.at(-1)
  if (!lastEnded) return false
  // read 2024 + read 2024, reading → a reread, but read 2024 + reading → outdated
  const hasLastFinish = imported.some(({ status, importedEndDays: [finishDay] }) =>
    status === 'read' && finishDay && lastEnded.importedEndDays.includes(finishDay))
  // read 2024 + reading since 2025 → a reread
  return hasLastFinish || (startedOn !== null && endedReadings.every(reading => endedBefore(reading, startedOn)))
}

/** Whether a reading certainly ended before a day. Without a finish date, a book may have been finished later. */
function endedBefore({ status, startedOn, finishedOn, gaveUpOn, importedEndDays }: ReadingFacts, day: Day): boolean {
  if (status === 'read' && !finishedOn) return false
  return [startedOn, finishedOn, gaveUpOn, ...importedEndDays].every(date => !date || date < day)
}

/** Returns the imported match of each stored reading. The closest pairs are matched first. */
function matchReadings(stored: ReadingFacts[], imported: ImportedReading[]): (ImportedReading | undefined)[] {
  const possiblePairs = stored.flatMap((storedReading, storedIndex) =>
    imported.flatMap((importedReading, importedIndex) => {
      const distance = distanceBetween(storedReading, importedReading)
      return distance === undefined ? [] : [{ storedIndex, importedIndex, importedReading, distance }]
    }))
  // The latest of several equally close pairs comes first.
  possiblePairs.sort((a, b) =>
    a.distance - b.distance || b.storedIndex - a.storedIndex || b.importedIndex - a.importedIndex)
  const matches = stored.map((): ImportedReading | undefined => undefined)
  for (const { storedIndex, importedReading } of possiblePairs) {
    const isEitherMatched = matches[storedIndex] !== undefined || matches.includes(importedReading)
    if (!isEitherMatched) matches[storedIndex] = importedReading
  }
  return matches
}

/** Distances in days that rank uncertain matches behind those with nearby dates. */
const distances = { nearOldDate: 50, unknownDate: 100, otherStatus: 1000, unknownOrder: 1_000_000 }

/** Returns how far apart two readings are in days, or undefined if they can't be the same one. */
function distanceBetween(stored: ReadingFacts, imported: ReadingFacts): number | undefined {
  const [importedEnd] = imported.importedEndDays
  // read 2025 (corrected from 2014) + read 2014 → the same reading
  if (importedEnd && stored.importedEndDays.includes(importedEnd)) return 0
  // paused + reading → the same reading
  if (!isOver(stored)) return shelfOf(stored) === shelfOf(imported) ? 0 : undefined
  return isOver(imported) ? distanceBetweenEnds(stored, imported) : distanceToOutdated(stored, imported)
}

/** The file may be older than the end: read from April to May + reading since April → the same reading */
function distanceToOutdated(stored: ReadingFacts, { startedOn }: ReadingFacts): number {
  const end = endOf(stored)
  if (!startedOn || !end || startedOn > end) return distances.unknownOrder
  return distances.otherStatus + (startedOn === stored.startedOn ? 0 : daysBetween(startedOn, end))
}

function distanceBetweenEnds(stored: ReadingFacts, imported: ReadingFacts): number | undefined {
  const storedEnd = endOf(stored)
  const [importedEnd] = imported.importedEndDays
  const statusDistance = stored.status === imported.status ? 0 : distances.otherStatus
  // read + read 2024 → the same reading
  if (!importedEnd || !storedEnd) return distances.unknownDate + statusDistance
  // read 1 May + read 3 May → the same reading, and so are any two DNFs
  const areBothDnf = stored.status === 'dnf' && imported.status === 'dnf'
  if (areBothDnf || areNear(importedEnd, storedEnd)) {
    return Math.abs(daysBetween(importedEnd, storedEnd)) + statusDistance
  }
  // read 2025 (corrected from 1 May 2014) + read 3 May 2014 → the same reading
  const wasCorrected = !stored.importedEndDays.includes(storedEnd)
  const isNearOldDate = stored.importedEndDays.some(oldEnd => areNear(importedEnd, oldEnd))
  return wasCorrected && isNearOldDate ? distances.nearOldDate + statusDistance : undefined
}

function endOf({ status, finishedOn, importedEndDays, gaveUpOn, addedOn }: ReadingFacts): Day | null {
  return status === 'dnf' ? importedEndDays[0] ?? gaveUpOn ?? addedOn : finishedOn
}

/** Finds the imported reading that shows how a book on the TBR or in progress went on. */
function findContinuation(
  reading: ReadingFacts, imported: ImportedReading[], isOnlyReading: boolean,
): ImportedReading | undefined {
  if (isOver(reading)) return undefined
  // reading since March + read in April → read in April
  if (reading.status !== 'tbr') return imported.find(candidate => isEndOf(reading, candidate))
  // TBR + read 2019 → read 2019, but read 2024, TBR + read 2019 → read 2019, read 2024, TBR
  const latestImported = imported.at(-1)
  if (!latestImported) return undefined
  const mayBeEarlierReading = latestImported.status === 'read' && !isOnlyReading
  return !mayBeEarlierReading || isEndOf(reading, latestImported) ? latestImported : undefined
}

/** Whether an imported reading is the end of a stored one that isn't over. */
function isEndOf(reading: ReadingFacts, { status, importedEndDays: [endDay] }: ReadingFacts): boolean {
  const { addedOn, startedOn, untouched = false } = reading
  // reading since March + read in February → an earlier reading
  const endedSinceStart = endDay !== undefined && endDay >= (addedOn ?? '') && endDay >= (startedOn ?? '')
  // reading + read on an unknown day → its end only if the reader hasn't read in it since the import
  if (status === 'read') return endDay ? endedSinceStart : untouched
  if (status !== 'dnf' || !untouched) return false
  // reading since March + DNF on an unknown day → not its end, since the reader may have resumed the book in March
  return endDay ? endedSinceStart : !startedOn
}

/** Gives a reading the status of its continuation. The start date of a TBR book is from an abandoned attempt. */
function continueReading(reading: ReadingFacts, continuation: ReadingFacts): ReadingFacts {
  const startedOn = reading.status === 'tbr' ? null : reading.startedOn
  return fillMissingFields({ ...reading, status: continuation.status, startedOn }, continuation)
}

/** Adds readings to those of a work, sorts them by date and renumbers them. */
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
    // Replaces the dates that `statusChange` makes up, since they would distort the statistics.
    ...reading,
    toldDays: reading.importedEndDays,
    addedOn,
    pageCount,
    imported: true,
    createdAt: addedAt,
    updatedAt: addedAt,
  }
}
