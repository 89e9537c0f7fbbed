import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown } from '../background'
import { clearOutage, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext } from '../books/outsideCatalogue/client'
import { fetchCovers, searchOutside, type CatalogueQuery } from '../books/outsideCatalogue/searchOutside'
import { ago, hourMs, minuteMs, now } from '../clock'
import { firstRow, rows, type Db } from '../db'
import type { ImportedRow } from '../db/schema'
import { commitLateMatches, hasRowsInStates, lockTimeoutMs } from './commit'
import { findWorksForRows, resolveUnmatchedRow, shorterTitles, type Match, type RowOutcome } from './findWorksForRows'

/** Rows that are matched before the progress is saved. A shutdown waits for the current batch. */
const batchSize = 12
/** Rows are retried this many times while the outside catalogue is unavailable. */
const maxAutomaticAttempts = 5
const firstRetryDelayMs = 5 * minuteMs
const maxRetryDelayMs = 6 * hourMs

interface Job {
  id: Id
  /** The state of the rows to match. Pending ones come before those that are retried. */
  state: 'pending' | 'retrying'
  /** The number of automatic retries, including the current one. */
  attempts: number
  /** The start of the current outage of the outside catalogue. */
  unansweredSince?: Date
}

/** Matches an import's pending rows in the background. If there are none, matches the rows to retry. */
export async function startMatching(context: CatalogueContext, jobId: Id, { isManual = false } = {}) {
  const job = await lockJob(context.db, jobId, isManual)
  if (job) runInBackground(() => runJob(context, job))
}

/** Retries at the reader's request, even if the outside catalogue was unavailable a moment ago. */
export async function retryNow(context: CatalogueContext, jobId: Id) {
  await clearOutage(context.db)
  await startMatching(context, jobId, { isManual: true })
}

/** Continues jobs that a stopped server has left unfinished, and retries those that are due. */
export async function resumeImports(context: CatalogueContext) {
  const jobs = await rows<{ id: Id }>(context.db, sql`
    select id from import_jobs where exists (
      select from import_rows where job_id = id and (state = 'pending' or state = 'retrying'
        and (next_attempt_at is null or next_attempt_at <= ${now().toISOString()})))`)
  for (const { id } of jobs) await startMatching(context, id)
  await commitLateMatches(context.db)
}

/** Returns undefined if the job is already being worked on, or has no rows to match. */
async function lockJob(db: Db, jobId: Id, isManual: boolean): Promise<Job | undefined> {
  const hasPendingRows = hasRowsInStates('pending')
  const isUnlocked = sql`(worked_at is null or worked_at < ${ago(lockTimeoutMs).toISOString()})`
  const isAutomaticRetry = sql`(not ${isManual} and not ${hasPendingRows})`
  return firstRow<Job>(db, sql`
    update import_jobs set worked_at = ${now().toISOString()}, next_attempt_at = null,
      attempts = case when ${isAutomaticRetry} then attempts + 1 else attempts end
    where id = ${jobId} and ${isUnlocked} and ${hasRowsInStates('pending', 'retrying')}
    returning id, attempts, case when ${hasPendingRows} then 'pending' else 'retrying' end as state`)
}

async function runJob(context: CatalogueContext, job: Job) {
  // Requests to the outside catalogue are queued, so a batch may take longer than `lockTimeoutMs`.
  const lockRenewal = setInterval(() => { renewLock(context.db, job).catch(() => {}) }, lockTimeoutMs / 3)
  await matchAllRows(context, job).finally(() => clearInterval(lockRenewal))
  await commitLateMatches(context.db)
}

const renewLock = (db: Db, { id }: Job) =>
  db.execute(sql`update import_jobs set worked_at = ${now().toISOString()} where id = ${id} and worked_at is not null`)

interface PlacedRow { place: number, row: ImportedRow }
type PlacedOutcome = RowOutcome & { place: number }

async function matchAllRows(context: CatalogueContext, job: Job) {
  const { db } = context
  let lastPlace = -1
  while (!isShuttingDown()) {
    const batch = await rows<PlacedRow>(db, sql`
      select place, "row" from import_rows where job_id = ${job.id} and state = ${job.state} and place > ${lastPlace}
      order by place limit ${batchSize}`)
    if (!batch.length) return unlockAndScheduleRetry(db, job)
    lastPlace = batch.at(-1)?.place ?? lastPlace

    const outcomes = await matchBatch(context, job, batch)
    // Lookups are cut short during shutdown, so don't store them as "not found".
    if (!isShuttingDown()) {
      await saveOutcomes(db, job, outcomes)
      await renewLock(db, job)
    }
  }
  await db.execute(sql`update import_jobs set worked_at = null where id = ${job.id}`)
}

async function matchBatch(context: CatalogueContext, job: Job, batch: PlacedRow[]): Promise<PlacedOutcome[]> {
  const storedMatches = await findWorksForRows(context.db, batch.map(({ row }) => row))
  const catalogueOutcomes = await Promise.all(batch.map(({ row }, index) =>
    matchRow(context, job, row, storedMatches[index] ?? null)))
  const outcomes: PlacedOutcome[] = []
  // Rows are resolved one by one, so that other requests don't have to wait for all of them.
  for (const [index, { place, row }] of batch.entries()) {
    const outcome = catalogueOutcomes[index] ?? await resolveUnmatchedRow(context.db, row)
    outcomes.push({ place, ...outcome })
  }
  return outcomes
}

async function saveOutcomes(db: Db, job: Job, outcomes: PlacedOutcome[]) {
  await db.execute(sql`
    update import_rows set state = outcome.state, work_id = outcome."workId"
    from json_to_recordset(${JSON.stringify(outcomes)}::json) as outcome (place int, state text, "workId" uuid)
    where job_id = ${job.id} and import_rows.place = outcome.place and import_rows.state = ${job.state}`)
}

async function unlockAndScheduleRetry(db: Db, { id, attempts }: Job) {
  const retryDelayMs = Math.min(firstRetryDelayMs * 2 ** attempts, maxRetryDelayMs)
  const nextAttemptAt = new Date(now().getTime() + retryDelayMs).toISOString()
  await db.execute(sql`
    update import_jobs set worked_at = null,
      next_attempt_at = case when ${hasRowsInStates('retrying')} then ${nextAttemptAt}::timestamptz end
    where id = ${id}`)
}

/** After an outage this long, no more requests are sent, since waiting for each timeout would take hours. */
const maxOutageMs = minuteMs

/** Returns null if there is no match. If the outside catalogue is unavailable, the row is first retried a few times. */
async function matchRow(
  context: CatalogueContext, job: Job, row: ImportedRow, storedMatch: Match | null,
): Promise<RowOutcome | null> {
  const startedAt = now()
  const queries = isCatalogueConfigured(context) ? catalogueQueries(row, storedMatch) : []
  let bestMatch = storedMatch
  try {
    for (const query of queries) {
      const isCertain = bestMatch?.hasTitle
      if (isCertain) break
      const hasImportedWorks = await importWorks(context, job, query)
      if (hasImportedWorks) bestMatch = (await findWorksForRows(context.db, [row]))[0] ?? null
    }
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    job.unansweredSince ??= startedAt
    const mayRetry = job.attempts < maxAutomaticAttempts
    if (!bestMatch && mayRetry) return { state: 'retrying', workId: null }
  }
  return bestMatch && { state: 'found', workId: bestMatch.workId }
}

const maxSearchResults = 3

async function importWorks(context: CatalogueContext, job: Job, query: CatalogueQuery): Promise<boolean> {
  const isOutageTooLong = job.unansweredSince && job.unansweredSince <= ago(maxOutageMs)
  if (isOutageTooLong) throw new CatalogueUnavailable()
  const { ids, covers } = await searchOutside(context, query, maxSearchResults)
  job.unansweredSince = undefined
  const waitingTimeMs = 0
  await fetchCovers(context, covers, waitingTimeMs)
  return ids.length > 0
}

function catalogueQueries(row: ImportedRow, storedMatch: Match | null): CatalogueQuery[] {
  const { title, authors: [author], series, isbn } = row
  // The outside catalogue lists many works without their subtitles.
  const titles = storedMatch ? [title] : [title, ...shorterTitles(title, series)]
  const titleQueries = title && author ? titles.map(searchedTitle => ({ title: searchedTitle, author })) : []
  const isbnQueries = isbn && !storedMatch ? [{ isbn }] : []
  return [...isbnQueries, ...titleQueries]
}
