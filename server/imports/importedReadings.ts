import { daysBetween } from '@contract/days'
import type { Day, Id } from '@contract/records'
import type { ImportedRow, userBooks } from '../db/schema'
import { isUnread, mergeReviews, reviewOfRow, type ImportedReview } from './importedReviews'

type Columns = typeof userBooks.$inferSelect

export interface ReadingFacts extends Pick<Columns,
  'status' | 'startedOn' | 'finishedOn' | 'rating' | 'format' | 'pageCount' | 'rereadIndex'> {
  /** Undefined until the reading is stored. */
  id?: Id
  /** All days on which import files say that the reading ended. */
  importedEndDays: Day[]
  /** The review in import files. Null for stored readings, whose reviews are only loaded by `saveReviews`. */
  review: ImportedReview | null
  addedOn: Day | null
  gaveUpOn?: Day | null
  /** Whether an import added the reading and the reader hasn't read in it since. */
  notReadSinceImport?: boolean
  /** Whether an import added the reading and the reader hasn't changed it since. */
  notEditedSinceImport?: boolean
  /** Whether an unfinished reading has the work's page count from its import, and wasn't read or edited since. */
  hasDefaultPageCount?: boolean
}

/** A reading from an import file. If several rows contain it, both flags may be set. */
export interface ImportedReading extends ReadingFacts { isFromNewRow?: boolean, isFromEarlierRow?: boolean }

export const isOver = ({ status }: Pick<ReadingFacts, 'status'>) => status === 'read' || status === 'dnf'

export const statusIgnoringPause = ({ status }: Pick<ReadingFacts, 'status'>) => status === 'paused' ? 'reading' : status

/** The end of one reading may differ by this many days between Ruvo and the import files. */
const maxDaysApart = 31
export const areNear = (day: Day, other: Day) => Math.abs(daysBetween(day, other)) <= maxDaysApart

/** Limits the readings of one work, since a file with thousands of them would block the server. */
const maxReadings = 100

/** Returns the readings of one work. Rows may be editions with readings of their own, or repeat those of other rows. */
export function collectReadings(newRows: ImportedRow[], earlierRows: ImportedRow[]): ImportedReading[] {
  const rows = [
    ...earlierRows.map(row => ({ row, origin: { isFromEarlierRow: true } })),
    ...newRows.map(row => ({ row, origin: { isFromNewRow: true } })),
  ]
  // TBR rows come last, since they add no reading to a book that other rows contain.
  const tbrRows = rows.filter(({ row }) => row.status === 'tbr')
  const otherRows = rows.filter(({ row }) => row.status !== 'tbr')
  const readings: ImportedReading[] = []
  for (const { row, origin } of [...otherRows, ...tbrRows]) addReadingsOfRow(readings, row, origin)
  return readings
}

function addReadingsOfRow(readings: ImportedReading[], row: ImportedRow, origin: Partial<ImportedReading>) {
  const readingCountBeforeRow = readings.length
  const matchesAnyReading = row.status === 'tbr'
  for (const reading of readingsOfRow(row)) {
    const readingsOfOtherRows = readings.slice(0, readingCountBeforeRow)
    const duplicateIndex = readingsOfOtherRows.findIndex(other => matchesAnyReading || isSameReading(other, reading))
    const duplicate = readings[duplicateIndex]
    if (duplicate) readings[duplicateIndex] = { ...mergeImportedFields(duplicate, reading), ...origin }
    else if (readings.length < maxReadings) readings.push({ ...reading, ...origin })
  }
}

function isSameReading(a: ReadingFacts, b: ReadingFacts): boolean {
  const [endOfA] = a.importedEndDays
  const [endOfB] = b.importedEndDays
  const mayHaveSameEnd = !endOfA || !endOfB || endOfA === endOfB
  return statusIgnoringPause(a) === statusIgnoringPause(b) && mayHaveSameEnd
}

function readingsOfRow(row: ImportedRow): ReadingFacts[] {
  const { addedOn, format, pages: pageCount = null } = row
  const readings = readingsFromDates(row)
  // Rating and review belong to the last reading that is over, and never to one on the TBR.
  const reviewedReading = readings.findLast(isOver) ?? readings.findLast(reading => reading.status !== 'tbr')
  return readings.map((reading, rereadIndex) => {
    const isReviewed = reading === reviewedReading
    const rating = isReviewed ? row.rating : null
    const review = isReviewed ? reviewOfRow(row) : null
    return { ...reading, rereadIndex, addedOn, format, pageCount, rating, review }
  })
}

type ReadingDates = Pick<ReadingFacts, 'status' | 'startedOn' | 'finishedOn' | 'importedEndDays'>

/** Returns the readings of a row, the earliest first: one for each finish, and one for a status other than "read". */
function readingsFromDates({ status, readings: ranges }: ImportedRow): ReadingDates[] {
  const endedReadings = ranges.flatMap(({ startedOn, finishedOn }): ReadingDates[] =>
    finishedOn ? [{ status: 'read', startedOn, finishedOn, importedEndDays: [finishedOn] }] : [])
  const lastEnded = endedReadings.at(-1)
  if (status === 'read' && lastEnded) return endedReadings
  const unfinishedRange = ranges.find(range => !range.finishedOn)
  // The last range of a DNF book ends on the day on which the reader gave up.
  if (status === 'dnf' && lastEnded && !unfinishedRange) {
    return endedReadings.with(-1, { ...lastEnded, status, finishedOn: null })
  }
  const startedOn = unfinishedRange?.startedOn ?? null
  return [...endedReadings, { status, startedOn, finishedOn: null, importedEndDays: [] }]
}

/** Fills missing fields from an imported reading. Existing values stay, but a book in progress may become paused. */
export function mergeImportedFields<T extends ReadingFacts>(reading: T, imported: ReadingFacts): T {
  const importedEndDays = [...new Set([...reading.importedEndDays, ...imported.importedEndDays])]
  // The rating of a finished book doesn't apply to a reading that was reopened.
  const wasReopened = isOver(imported) && !isOver(reading)
  if (wasReopened) return { ...reading, importedEndDays }
  // Few readers have a shelf for paused books on Goodreads, so another file may correct this. If the book has a start
  // date, the reader has resumed it.
  const wasPaused = reading.notReadSinceImport && !reading.startedOn
    && reading.status === 'reading' && imported.status === 'paused'
  return {
    ...reading,
    ...missingDates(reading, imported),
    status: wasPaused ? imported.status : reading.status,
    importedEndDays,
    rating: mergeRatings(reading, imported.rating),
    format: reading.format ?? imported.format,
    pageCount: reading.pageCount ?? imported.pageCount,
    review: mergeReviews(reading.review, imported.review),
  }
}

/** Existing ratings stay. But if the reader hasn't changed the reading since its import, 4 or 5 may become 4.5. */
function mergeRatings({ rating, notEditedSinceImport }: ReadingFacts, importedRating: number | null): number | null {
  return notEditedSinceImport && isRoundedFrom(rating, importedRating) ? importedRating : rating ?? importedRating
}

/** Whether a rating may be the rounded form of another one, since Goodreads has no half stars. */
export const isRoundedFrom = (rating: number | null, exactRating: number | null) =>
  rating !== null && exactRating !== null && Number.isInteger(rating) && Math.abs(rating - exactRating) === 0.5

/** Adds the ratings and reviews that TBR rows contain to the reading that they are about. */
export function addReviewsOfUnreadRows(readings: ReadingFacts[], newRows: ImportedRow[]): ReadingFacts[] {
  // If the book has been read before, the rating and review are about that reading, not about the planned reread.
  const ratedReading = readings.findLast(({ rating }) => rating !== null)
  const reviewedReading = ratedReading ?? readings.findLast(isOver) ?? readings.at(-1)
  const addReview = (reading: ReadingFacts, row: ImportedRow): ReadingFacts => ({
    ...reading,
    rating: mergeRatings(reading, row.rating),
    review: mergeReviews(reading.review, reviewOfRow(row)),
  })
  const unreadRows = newRows.filter(isUnread)
  return readings.map(reading => {
    const takesReviews = reading === reviewedReading && acceptsReviewOfUnreadRow(reading)
    return takesReviews ? unreadRows.reduce(addReview, reading) : reading
  })
}

/** Whether a reading may take a rating and note from before the book was read. Readings from Ruvo itself may not. */
function acceptsReviewOfUnreadRow(reading: ReadingFacts): boolean {
  const { id, status, finishedOn, importedEndDays, notReadSinceImport = false, notEditedSinceImport } = reading
  const isNew = id === undefined
  if (isNew || status === 'tbr' || notEditedSinceImport) return true
  // In earlier versions, imports also counted as edits. The finish date shows whether an import finished the book.
  return notReadSinceImport && finishedOn !== null && importedEndDays.includes(finishedOn)
}

function missingDates(reading: ReadingFacts, imported: ReadingFacts): Partial<ReadingFacts> {
  if (statusIgnoringPause(reading) !== statusIgnoringPause(imported)) return missingStart(reading, imported)
  // If this finish date was imported before and is missing now, the reader has removed it, so don't add it again.
  const wasFinishImported = reading.importedEndDays.some(day => day === imported.finishedOn)
  // If the reader corrected the finish by more than a month, the imported start is wrong, too.
  const isStartWrong = reading.finishedOn && imported.finishedOn && !areNear(reading.finishedOn, imported.finishedOn)
  const startedOn = reading.startedOn ?? (isStartWrong ? null : imported.startedOn)
  const finishedOn = reading.finishedOn ?? (wasFinishImported ? null : imported.finishedOn)
  const isInWrongOrder = startedOn && finishedOn && startedOn > finishedOn
  return isInWrongOrder ? {} : { startedOn, finishedOn }
}

/** If the reading isn't over in the file, takes only its start date from there. */
function missingStart(reading: ReadingFacts, imported: ReadingFacts): Partial<ReadingFacts> {
  if (reading.startedOn || isOver(imported)) return {}
  const end = reading.finishedOn ?? reading.importedEndDays[0] ?? reading.gaveUpOn
  const { startedOn } = imported
  return startedOn && end && startedOn <= end ? { startedOn } : {}
}
