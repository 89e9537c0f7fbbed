import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { todayIn, now } from '../clock'
import { sqlArray, rows, type Db } from '../db'
import { userBooks, type ImportedRow } from '../db/schema'
import { insertMany, updateMany } from '../db/write'
import type { Reader as Caller } from '../http/access'
import { requireFound } from '../http/errors'
import { pageCountChange, statusChange } from '../library/readingChanges'
import type { ReadingFacts } from './importedReadings'
import { isUnread } from './importedReviews'
import { newReadingColumns, mergeReadings } from './mergeReadings'
import { completeCutReviews, saveReviews } from './saveReviews'
import { completeCutTitles, type MatchedRow } from './saveWorks'

export type Reader = Pick<Caller, 'id' | 'timeZone'>
type StoredReading = typeof userBooks.$inferSelect
type MergedReading = ReadingFacts & { id: Id }

const rowsOfWork = (workId: Id, matchedRows: MatchedRow[]): ImportedRow[] =>
  matchedRows.filter(matchedRow => matchedRow.workId === workId).map(({ row }) => row)

/** Saves the readings and reviews in the new rows. `earlierRows` are rows of the same works that were added before. */
export async function saveReadings(
  tx: Db, reader: Reader, jobId: Id, newRows: MatchedRow[], earlierRows: MatchedRow[],
) {
  const storedWorks = await loadStoredWorks(tx, reader.id, newRows.map(({ workId }) => workId))
  const changes = storedWorks.map(work =>
    changesOfWork(reader, work, rowsOfWork(work.workId, newRows), rowsOfWork(work.workId, earlierRows)))
  const changedWorks = changes.filter(work => work.addedReadings.length || work.changedReadings.length)
  const added = new Set(changedWorks.filter(work => work.isNew).map(work => work.workId))
  const updatedWorkIds = changedWorks.filter(work => !work.isNew).map(work => work.workId)

  await updateReadings(tx, reader.id, changes.flatMap(({ changedReadings }) => changedReadings))
  await updateMany(tx, userBooks, changes.flatMap(({ endDayUpdates }) => endDayUpdates))
  await insertMany(tx, userBooks, changes.flatMap(({ addedReadings }) => addedReadings))
  if (updatedWorkIds.length) await hideReadingsOfPrivateWorks(tx, reader.id, updatedWorkIds)
  const updated = new Set([
    ...updatedWorkIds,
    ...await completeCutTitles(tx, reader.id, newRows),
    ...await completeCutReviews(tx, reader.id, newRows),
    ...await saveReviews(tx, reader.id, jobId, changes.flatMap(({ reviewedReadings }) => reviewedReadings)),
  ])
  return { added, updated }
}

function changesOfWork(reader: Reader, work: StoredWork, newRows: ImportedRow[], earlierRows: ImportedRow[]) {
  const { workId, pages, readings: storedReadings } = work
  const storedById = new Map(storedReadings.map(stored => [stored.id, stored]))
  const ratedRows = addQuickRating(newRows, work)
  const readings = mergeReadings(storedReadings, ratedRows, earlierRows).map(reading => ({
    ...reading,
    id: reading.id ?? randomUUID(),
    pageCount: choosePageCount(reading, newRows),
  }))

  const addedReadings = readings.filter(({ id }) => !storedById.has(id))
  const readingsWithNewEnd = readings.filter(reading => hasNewEndDay(reading, storedById.get(reading.id)))
  const commonColumns = { userId: reader.id, workId, title: chooseTitle(newRows) }
  return {
    workId,
    isNew: !storedReadings.length,
    addedReadings: addedReadings.map(reading =>
      ({ ...newReadingColumns(reading, pages, todayIn(reader.timeZone)), ...commonColumns })),
    changedReadings: readings.filter(reading => hasVisibleChange(reading, storedById.get(reading.id))),
    endDayUpdates: readingsWithNewEnd.map(({ id, importedEndDays }) => ({ id, toldDays: importedEndDays })),
    reviewedReadings: readings.flatMap(({ id, review }) =>
      review ? [{ id, workId, wasOnTbr: storedById.get(id)?.status === 'tbr', review }] : []),
  }
}

/** Adds the rating that the reader gave before the book was in the library, unless a stored reading is rated. */
function addQuickRating(newRows: ImportedRow[], { quickRating, readings }: StoredWork): ImportedRow[] {
  const isRated = readings.some(({ rating }) => rating !== null)
  const defaultRating = isRated ? null : quickRating
  return newRows.map(row => isUnread(row) ? row : { ...row, rating: row.rating ?? defaultRating })
}

/** A file may have several copies of a book. Prefer one that isn't on the TBR. */
const findMainCopy = (newRows: ImportedRow[]) => newRows.find(row => row.status !== 'tbr') ?? newRows[0]

const chooseTitle = (newRows: ImportedRow[]) => findMainCopy(newRows)?.title || null

/** The file knows the page count of the reader's copy, unlike the catalogue. */
function choosePageCount({ status, pageCount, hasDefaultPageCount }: ReadingFacts, newRows: ImportedRow[]) {
  if (!hasDefaultPageCount) return pageCount
  const copy = newRows.find(row => row.status === status) ?? findMainCopy(newRows)
  return copy?.pages || pageCount
}

/** Readers don't see `importedEndDays`, so a change of them alone doesn't count. `saveReviews` compares the reviews. */
function hasVisibleChange(reading: ReadingFacts, stored?: ReadingFacts): boolean {
  const { importedEndDays, review } = reading
  return stored !== undefined && !isDeepStrictEqual({ ...stored, importedEndDays, review }, reading)
}

const hasNewEndDay = (reading: ReadingFacts, stored?: ReadingFacts) =>
  stored !== undefined && reading.importedEndDays.length > stored.importedEndDays.length

interface StoredWork {
  workId: Id
  pages: number | null
  /** The rating that the reader gave before the book was in the library. */
  quickRating: number | null
  readings: ReadingFacts[]
}

function loadStoredWorks(tx: Db, reader: Id, workIds: Id[]): Promise<StoredWork[]> {
  return rows<StoredWork>(tx, sql`
    select works.id as "workId", pages, (
      select rating from quick_ratings where user_id = ${reader} and work_id = works.id
    ) as "quickRating", (
      select coalesce(json_agg(json_build_object('id', id, 'rereadIndex', reread_index, 'status', status,
        'startedOn', started_on, 'finishedOn', finished_on, 'addedOn', added_on, 'rating', rating, 'format', format,
        'pageCount', page_count, 'review', null, 'importedEndDays', told_days, 'gaveUpOn', gave_up_at::date,
        'notReadSinceImport', imported and last_read_at is null,
        'notEditedSinceImport', imported and updated_at = created_at,
        'hasDefaultPageCount', imported and updated_at = created_at and last_read_at is null and status <> 'read'
          and page_count = works.pages
      ) order by reread_index), '[]')
      from user_books where user_id = ${reader} and work_id = works.id
    ) as readings
    from works where works.id = any(${sqlArray(workIds, 'uuid')})`)
}

/** If one reading of a work is private, marks the others as private, too. */
async function hideReadingsOfPrivateWorks(tx: Db, reader: Id, workIds: Id[]) {
  await tx.execute(sql`
    update user_books set private = true, private_at = private_reading.private_at from user_books as private_reading
    where user_books.user_id = ${reader} and user_books.work_id = any(${sqlArray(workIds, 'uuid')})
      and not user_books.private and private_reading.private
      and private_reading.user_id = ${reader} and private_reading.work_id = user_books.work_id`)
}

async function updateReadings(tx: Db, reader: Id, changedReadings: MergedReading[]) {
  if (!changedReadings.length) return
  const storedReadings = await tx.select().from(userBooks)
    .where(sql`user_books.id = any(${sqlArray(changedReadings.map(({ id }) => id), 'uuid')})`)
  const changes = storedReadings.map(stored =>
    updatedColumns(stored, requireFound(changedReadings.find(({ id }) => id === stored.id))))
  // Two readings of a work may never have the same index, so the indexes are negative until all are renumbered.
  const changesWithTemporaryIndex = changes.map(change => ({ ...change, rereadIndex: -1 - change.rereadIndex }))
  await updateMany(tx, userBooks, changesWithTemporaryIndex)
  await tx.execute(sql`
    update user_books set reread_index = -1 - reread_index where user_id = ${reader} and reread_index < 0`)
  // The home screen only has books that are being read.
  await tx.execute(sql`
    delete from home_books using user_books
    where user_book_id = user_books.id and user_books.user_id = ${reader} and status <> 'reading'`)
}

/** Changes the status as if the reader had done so in the app, but with the dates of the file. */
function updatedColumns(stored: StoredReading, reading: ReadingFacts) {
  const { status, startedOn, finishedOn, rating, format, pageCount, rereadIndex } = reading
  const newGaveUpAt = status === 'dnf' ? now() : null
  const pageTotal = pageCount ?? stored.totalPages
  const readingAfter = { ...stored, ...statusChange({ ...stored, pageTotal }, status, stored.addedOn) }
  const hasNewPageCount = pageCount !== null && pageCount !== stored.pageCount
  const positionColumns = hasNewPageCount ? pageCountChange(readingAfter, pageCount) : {}
  const { progressPage, percent, pageBefore, percentBefore } = { ...readingAfter, ...positionColumns }
  return {
    id: stored.id, status, startedOn, finishedOn, rating, format, pageCount, rereadIndex,
    progressPage, percent, pageBefore, percentBefore,
    startedFromTbrOn: stored.status === 'tbr' ? startedOn : stored.startedFromTbrOn,
    gaveUpAt: status === stored.status ? stored.gaveUpAt : newGaveUpAt,
    // The time only changes with the reader's first edit, so that until then, another import may refine the rating.
    updatedAt: reading.notEditedSinceImport ? stored.updatedAt : now(),
  }
}
