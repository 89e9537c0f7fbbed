import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown } from '../background'
import { awardBadges } from '../badges/award'
import { addEditions, findOrAddWorks } from '../books/works'
import { ago, todayIn, minuteMs, now } from '../clock'
import { firstRow, sqlArray, rows, type Db } from '../db'
import { reviews, userBooks, workRatings, type importRows, type ImportedRow } from '../db/schema'
import { insertMany, updateMany } from '../db/write'
import type { Reader as Caller } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { pageCountChange, statusChange } from '../library/readingChanges'
import { libraryTransaction, notifyFellowReaders } from '../library/readings'
import { publishEvent } from '../live'
import { addToShelves, findOrCreateShelves, type CustomShelves } from './customShelves'
import { dedupeAcrossImports } from './dedupeAcrossImports'
import { toWorkFacts } from './findWorksForRows'
import type { ReadingFacts } from './importedReadings'
import { isUnread } from './importedReviews'
import { newReadingColumns, mergeReadings } from './mergeReadings'
import { completeCutReviews, saveReviews } from './saveReviews'

type Reader = Pick<Caller, 'id' | 'timeZone'>
interface WorkCounts { added: number, updated: number }
interface MatchedRow { place: number, row: ImportedRow, workId: Id }
type StoredReading = typeof userBooks.$inferSelect
type MergedReading = ReadingFacts & { id: Id }

/** Adds matched rows to the library, in batches since transactions block other requests. A retry adds the rest. */
export async function commitImport(db: Db, reader: Reader, jobId: Id): Promise<WorkCounts> {
  await libraryTransaction(db, reader.id, tx => startCommit(tx, reader.id, jobId))
  const total = { added: 0, updated: 0 }
  try {
    await dedupeAcrossImports(db, reader.id, jobId)
    await separateWronglyMatchedRows(db, jobId)
    await createMissingWorks(db, jobId)
    const shelves = await libraryTransaction(db, reader.id, tx => findOrCreateShelves(tx, reader.id, jobId))
    // If the server is stopped, `commitLateMatches` adds the remaining books after the restart.
    while (!isShuttingDown()) {
      const batch = await libraryTransaction(db, reader.id, tx => addNextBatch(tx, reader, jobId, shelves))
      if (!batch) break
      total.added += batch.added
      total.updated += batch.updated
      await pauseForRequests()
    }
  } finally {
    await db.execute(sql`update import_jobs set committing_at = null where id = ${jobId}`)
  }
  if (total.added || total.updated) {
    await analyzeLibraryTables(db)
    const badgeTrigger = { today: todayIn(reader.timeZone), fromImport: true }
    await libraryTransaction(db, reader.id, tx => awardBadges(tx, reader.id, badgeTrigger))
  }
  return total
}

/** Whether an import has rows in any of these states. For queries of `import_jobs`. */
export const hasRowsInStates = (...states: (typeof importRows.$inferSelect)['state'][]) => sql`exists (
  select from import_rows where job_id = import_jobs.id and state in ${states})`

/** If a server hasn't renewed its lock on a job for this long, another one takes over. */
export const lockTimeoutMs = minuteMs

/** Adds the remaining books of committed imports: those found later, and those left over by a stopped server. */
export async function commitLateMatches(db: Db) {
  const jobs = await rows<{ jobId: Id, reader: Reader }>(db, sql`
    select import_jobs.id as "jobId", json_build_object('id', users.id, 'timeZone', time_zone) as reader
    from import_jobs join users on users.id = user_id
    where committed_at is not null and (committing_at is null or committing_at <= ${ago(lockTimeoutMs).toISOString()})
      and ${hasRowsInStates('found', 'review')}`)
  if (isShuttingDown()) return
  for (const { jobId, reader } of jobs) {
    runInBackground(async () => {
      const { added, updated } = await commitImport(db, reader, jobId)
      if (added || updated) await publishEvent(db, { kind: 'changed', to: [reader.id] })
    })
  }
}

/** Updates the planner's statistics. With outdated ones, a change of status would take seconds after a large import. */
async function analyzeLibraryTables(db: Db) {
  for (const table of [userBooks, workRatings, reviews]) {
    await db.execute(sql`analyze ${table}`)
    await pauseForRequests()
  }
}

/** Locks the job, so that another file of the same service can't replace it. Throws while rows are being matched. */
async function startCommit(tx: Db, reader: Id, jobId: Id) {
  const job = await firstRow<{ isMatching: boolean }>(tx, sql`
    select ${hasRowsInStates('pending')} as "isMatching" from import_jobs where id = ${jobId} and user_id = ${reader}`)
  if (requireFound(job).isMatching) throw new ApiError('import_running')
  await renewCommitLock(tx, jobId)
}

async function renewCommitLock(tx: Db, jobId: Id) {
  const moment = now().toISOString()
  await tx.execute(sql`update import_jobs set committed_at = ${moment}, committing_at = ${moment} where id = ${jobId}`)
}

/** If rows with different titles match one work, those matched only by ISBN or part of a title get their own works. */
async function separateWronglyMatchedRows(db: Db, jobId: Id) {
  await db.execute(sql`
    with matched_rows as materialized (
      select place, state, work_id, '| ' || search_key("row" ->> 'title') || ' |' as search_title from import_rows
      where job_id = ${jobId} and work_id is not null
    )
    update import_rows set work_id = null, "row" = jsonb_set("row", '{isbn}', 'null')
    from matched_rows join works on works.id = matched_rows.work_id
    where job_id = ${jobId} and import_rows.place = matched_rows.place and matched_rows.state in ('found', 'review')
      and strpos(works.search_text, matched_rows.search_title) = 0
      and exists (
        select from matched_rows as other_row
        where other_row.work_id = matched_rows.work_id and other_row.search_title <> matched_rows.search_title)`)
}

/** Lets other requests run all of their queries. With a shorter pause, each query would have to wait for a batch. */
const pauseForRequests = () => wait(20)

/** The approximate number of works or readings that are written in one transaction. */
const batchSize = 250
/** Rows may have fifty authors each, so the number of authors in a batch is limited, too. */
const maxAuthorsPerBatch = 500

/** Creates a work for each row that has none, since no catalogue has the book or the match was wrong. */
async function createMissingWorks(db: Db, jobId: Id) {
  let createdCount: number
  do {
    createdCount = await db.transaction(tx => createNextWorks(tx, jobId))
    await pauseForRequests()
  } while (createdCount > 0)
}

async function createNextWorks(tx: Db, jobId: Id): Promise<number> {
  const rowsWithoutWork = await rows<{ place: number, row: ImportedRow }>(tx, sql`
    select place, "row" from import_rows
    where job_id = ${jobId} and state in ('found', 'review') and work_id is null order by place limit ${batchSize}`)
  let authorCount = 0
  const batch = rowsWithoutWork.filter(({ row }) => {
    authorCount += row.authors.length
    return authorCount <= maxAuthorsPerBatch
  })
  const workIds = await findOrAddWorks(tx, batch.map(({ row }) => ({ ...toWorkFacts(row), editions: [] })))
  const createdWorks = batch.map(({ place }, index) => ({ place, id: workIds[index] }))
  await tx.execute(sql`
    update import_rows set work_id = created_work.id
    from json_to_recordset(${JSON.stringify(createdWorks)}::json) as created_work (place int, id uuid)
    where job_id = ${jobId} and import_rows.place = created_work.place`)
  await renewCommitLock(tx, jobId)
  return batch.length
}

async function findNextWorkIds(tx: Db, jobId: Id): Promise<Id[]> {
  const nextWorks = await rows<{ id: Id }>(tx, sql`
    with remaining_works as (
      select work_id as id, sum(greatest(1, jsonb_array_length("row" -> 'readings'))) as reading_count from import_rows
      where job_id = ${jobId} and state in ('found', 'review') and work_id is not null group by work_id
    ), works_with_earlier_readings as (
      select id, sum(reading_count) over (order by id rows between unbounded preceding and 1 preceding) as earlier_readings
      from remaining_works
    )
    select id from works_with_earlier_readings where coalesce(earlier_readings, 0) < ${batchSize}`)
  return nextWorks.map(work => work.id)
}

/** Returns null if no rows are left. */
async function addNextBatch(tx: Db, reader: Reader, jobId: Id, shelves: CustomShelves): Promise<WorkCounts | null> {
  const workIds = await findNextWorkIds(tx, jobId)
  if (!workIds.length) return null
  const { earlierRows, newRows } = await takeRowsOfWorks(tx, jobId, workIds)
  await renewCommitLock(tx, jobId)
  // Searches find the copies by their ISBNs. These may be wrong, so they never identify other readers' books.
  await addEditions(tx, newRows.map(({ workId, row: { isbn, pages } }) =>
    ({ workId, editions: isbn ? [{ isbn, pages, isUnverified: true }] : [] })))
  await saveSeries(tx, newRows)
  const { added, updated } = await saveReadings(tx, reader, jobId, newRows, earlierRows)
  const shelvedWorks = await addToShelves(tx, reader.id, shelves, newRows)
  await notifyFellowReaders(tx, reader.id, workIds)
  const updatedOrShelved = new Set([...updated, ...shelvedWorks].filter(id => !added.has(id)))
  return { added: added.size, updated: updatedOrShelved.size }
}

/** Marks the remaining rows of some works as added. Returns them, and those that were added earlier, in file order. */
async function takeRowsOfWorks(tx: Db, jobId: Id, workIds: Id[]) {
  const isRowOfWorks = sql`job_id = ${jobId} and work_id = any(${sqlArray(workIds, 'uuid')})`
  const earlierRows = await rows<MatchedRow>(tx, sql`
    select place, "row", work_id as "workId" from import_rows where ${isRowOfWorks} and state = 'added' order by place`)
  const newRows = await rows<MatchedRow>(tx, sql`
    update import_rows set state = 'added' where ${isRowOfWorks} and state in ('found', 'review')
    returning place, "row", work_id as "workId"`)
  return { earlierRows, newRows: newRows.sort((a, b) => a.place - b.place) }
}

/** Stores the series of works that have none yet, so that searches for its name find all volumes. */
async function saveSeries(tx: Db, matchedRows: MatchedRow[]) {
  const volumes = matchedRows.flatMap(({ workId, row }) => seriesNames(row).map(series => ({ workId, series })))
  if (!volumes.length) return
  await tx.execute(sql`
    update works set series = imported.names
    from (
      select "workId", array_agg(distinct series) as names
      from json_to_recordset(${JSON.stringify(volumes)}::json) as volumes ("workId" uuid, series text) group by "workId"
    ) imported
    where works.id = imported."workId" and works.series = '{}'`)
}

/** Harbour Nights, #1; Harbour City, #4 → Harbour Nights and Harbour City */
const seriesNames = ({ series = '' }: ImportedRow): string[] =>
  series.split(';').map(name => name.replace(/,?\s*#\s*[\d.][^#]*$/, '').trim()).filter(Boolean)

const rowsOfWork = (workId: Id, matchedRows: MatchedRow[]): ImportedRow[] =>
  matchedRows.filter(matchedRow => matchedRow.workId === workId).map(({ row }) => row)

/** Saves the readings and reviews in the new rows. `earlierRows` are rows of the same works that were added before. */
async function saveReadings(tx: Db, reader: Reader, jobId: Id, newRows: MatchedRow[], earlierRows: MatchedRow[]) {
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
  const { workId, pages, quickRating, readings: storedReadings } = work
  const storedById = new Map(storedReadings.map(stored => [stored.id, stored]))
  const isRated = storedReadings.some(({ rating }) => rating !== null)
  const defaultRating = isRated ? null : quickRating
  const ratedRows = newRows.map(row => isUnread(row) ? row : { ...row, rating: row.rating ?? defaultRating })
  // A file may have several copies of a book. Prefer the title of one that isn't on the TBR.
  const readCopy = newRows.find(row => row.status !== 'tbr') ?? newRows[0]
  // The file knows the page count of the reader's copy, unlike the catalogue.
  const pagesOfCopy = ({ status }: ReadingFacts) => (newRows.find(row => row.status === status) ?? readCopy)?.pages
  const readings = mergeReadings(storedReadings, ratedRows, earlierRows).map(reading => ({
    ...reading,
    id: reading.id ?? randomUUID(),
    pageCount: (reading.hasDefaultPageCount && pagesOfCopy(reading)) || reading.pageCount,
  }))

  const addedReadings = readings.filter(({ id }) => !storedById.has(id))
  const readingsWithNewEnd = readings.filter(reading => hasNewEndDay(reading, storedById.get(reading.id)))
  const commonColumns = { userId: reader.id, workId, title: readCopy?.title || null }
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

/**
 * Corrects titles from earlier versions, which cut The Court (Harbour (2011), #1) at its last bracket. Other readers
 * may have added the work with the cut title, so their copies are corrected, too.
 */
async function completeCutTitles(tx: Db, reader: Id, newRows: MatchedRow[]): Promise<Id[]> {
  const titles = newRows.filter(({ row }) => row.series?.includes('(')).map(({ workId, row: { title, series } }) =>
    ({ work_id: workId, title, cut_title: `${title} (${series}`.replace(/\s*\([^(]*$/, '') }))
  if (!titles.length) return []
  const titleRecords = sql`json_to_recordset(${JSON.stringify(titles)}::json)`
  await tx.execute(sql`
    update works set title = file.title from ${titleRecords} as file (work_id uuid, title text, cut_title text)
    where works.id = file.work_id and works.title = file.cut_title`)
  const correctedCopies = await rows<{ userId: Id, workId: Id }>(tx, sql`
    update user_books set title = file.title from ${titleRecords} as file (work_id uuid, title text, cut_title text)
    where user_books.work_id = file.work_id and user_books.title = file.cut_title
    returning user_id as "userId", user_books.work_id as "workId"`)
  return correctedCopies.filter(({ userId }) => userId === reader).map(({ workId }) => workId)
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
