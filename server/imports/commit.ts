import { setTimeout as wait } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown } from '../background'
import { awardBadges } from '../badges/award'
import { ago, todayIn, minuteMs, now } from '../clock'
import { firstRow, sqlArray, rows, type Db } from '../db'
import { reviews, userBooks, workRatings, type importRows, type ImportedRow } from '../db/schema'
import { ApiError, requireFound } from '../http/errors'
import { libraryTransaction, notifyFellowReaders } from '../library/readings'
import { publishEvent } from '../live'
import { addToShelves, findOrCreateShelves, type CustomShelves } from './customShelves'
import { dedupeAcrossImports } from './dedupeAcrossImports'
import { saveReadings, type Reader } from './saveReadings'
import { addEditionsOfCopies, createWorks, saveSeries, separateWronglyMatchedRows, type MatchedRow } from './saveWorks'

interface WorkCounts { added: number, updated: number }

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
  await createWorks(tx, jobId, batch)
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
  await addEditionsOfCopies(tx, newRows)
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
