import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown } from '../background'
import { forgetAway, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext } from '../books/outsideCatalogue/client'
import { fetchCovers, searchOutside, type CatalogueQuery } from '../books/outsideCatalogue/searchOutside'
import { ago, hour, minute, now } from '../clock'
import { firstRow, rows, type Db } from '../db'
import type { ImportedRow } from '../db/schema'
import { commitLateMatches, lockTimeout } from './commit'
import { findWorksForRows, resolveUnmatchedRow, shorterTitles, type Match, type RowOutcome } from './findWorksForRows'

/** Rows between two moments at which everybody sees how far it is, and at which the server may end. */
const batchSize = 12
/** So often the waiting rows are looked for by themselves, at ever longer intervals. */
const maxAutomaticAttempts = 5

interface Job {
  id: Id
  /** The first look at its rows comes before any other. */
  state: 'pending' | 'retrying'
  /** Tries made by themselves, this one included. */
  attempts: number
  /** Since when the outside catalogue has answered nothing. */
  unansweredSince?: Date
}

/** Looks for the rows of an import that nobody has looked for yet, else for those that wait. Nobody waits for it. */
export async function startMatching(context: CatalogueContext, jobId: Id, { isManual = false } = {}) {
  const job = await lockJob(context.db, jobId, isManual)
  if (job) runInBackground(() => runJob(context, job))
}

/** Looks for the waiting rows at once, since a reader asks for it. */
export async function retryNow(context: CatalogueContext, jobId: Id) {
  await forgetAway(context.db)
  await startMatching(context, jobId, { isManual: true })
}

/** Goes on with what a server has left undone, and with rows whose time has come. */
export async function resumeImports(context: CatalogueContext) {
  const jobs = await rows<{ id: Id }>(context.db, sql`
    select id from import_jobs where exists (
      select from import_rows where job_id = id and (state = 'pending' or state = 'retrying'
        and (next_attempt_at is null or next_attempt_at <= ${now().toISOString()})))`)
  for (const { id } of jobs) await startMatching(context, id)
  await commitLateMatches(context.db)
}

/** Of several servers and calls, one works on a job. */
async function lockJob(db: Db, jobId: Id, isManual: boolean): Promise<Job | undefined> {
  const hasRows = (state: string) => sql`exists (select from import_rows where job_id = id and state = ${state})`
  return firstRow<Job>(db, sql`
    update import_jobs set worked_at = ${now().toISOString()}, next_attempt_at = null,
      attempts = attempts + case when ${isManual} or ${hasRows('pending')} then 0 else 1 end
    where id = ${jobId} and (worked_at is null or worked_at < ${ago(lockTimeout).toISOString()})
      and (${hasRows('pending')} or ${hasRows('retrying')})
    returning id, attempts, case when ${hasRows('pending')} then 'pending' else 'retrying' end as state`)
}

async function runJob(context: CatalogueContext, job: Job) {
  const { db } = context
  // Questions wait for their turn, and a step may take longer than others have lockTimeout.
  const lockRenewal = setInterval(() => { renewLock(db, job).catch(() => {}) }, lockTimeout / 3)
  await matchAllRows(context, job).finally(() => clearInterval(lockRenewal))
  await commitLateMatches(db)
}

const renewLock = (db: Db, { id }: Job) =>
  db.execute(sql`update import_jobs set worked_at = ${now().toISOString()} where id = ${id} and worked_at is not null`)

type PlacedOutcome = RowOutcome & { place: number }

async function matchAllRows(context: CatalogueContext, job: Job) {
  const { db } = context
  let lastPlace = -1
  while (!isShuttingDown()) {
    const batch = await rows<{ place: number, row: ImportedRow }>(db, sql`
      select place, "row" from import_rows where job_id = ${job.id} and state = ${job.state} and place > ${lastPlace}
      order by place limit ${batchSize}`)
    if (!batch.length) return finishJob(db, job)
    lastPlace = batch.at(-1)?.place ?? lastPlace

    const storedMatches = await findWorksForRows(db, batch.map(({ row }) => row))
    const matchOutcomes = await Promise.all(batch.map(({ row }, index) =>
      matchRow(context, job, row, storedMatches[index] ?? null)))
    const outcomes: PlacedOutcome[] = []
    // One after another: whoever calls meanwhile waits for one of them, and not for all.
    for (const [index, { place, row }] of batch.entries()) {
      outcomes.push({ place, ...matchOutcomes[index] ?? await resolveUnmatchedRow(db, row) })
    }
    // What it could not ask for any more, it doesn't know.
    if (!isShuttingDown()) {
      await saveOutcomes(db, job, outcomes)
      await renewLock(db, job)
    }
    // The embedded database works in this very process: without a pause nobody else would be answered meanwhile.
    await yieldToEventLoop()
  }
  await db.execute(sql`update import_jobs set worked_at = null where id = ${job.id}`)
}

async function saveOutcomes(db: Db, { id, state }: Job, outcomes: PlacedOutcome[]) {
  const outcomeRows = outcomes.map(({ place, state, workId }) => ({ place, state, work_id: workId }))
  await db.execute(sql`
    update import_rows set state = outcome.state, work_id = outcome.work_id
    from json_to_recordset(${JSON.stringify(outcomeRows)}::json) as outcome (place int, state text, work_id uuid)
    where job_id = ${id} and import_rows.place = outcome.place and import_rows.state = ${state}`)
}

async function finishJob(db: Db, { id, attempts }: Job) {
  const retryDelay = Math.min(5 * minute * 2 ** attempts, 6 * hour)
  await db.execute(sql`
    update import_jobs set worked_at = null, next_attempt_at = case
      when exists (select from import_rows where job_id = id and state = 'retrying')
      then ${new Date(now().getTime() + retryDelay).toISOString()}::timestamptz end
    where id = ${id}`)
}

/** After so long without an answer the rest of the rows waits unasked: a long file would take hours. */
const maxOutageMs = minute

/** Null when no catalogue knows it. While the outside one is away, a row that needs it waits, but not for ever. */
async function matchRow(
  context: CatalogueContext, job: Job, row: ImportedRow, storedMatch: Match | null,
): Promise<RowOutcome | null> {
  const startedAt = now()
  let match = storedMatch
  try {
    for (const query of catalogueQueries(row, storedMatch)) {
      if (match?.hasTitle || !isCatalogueConfigured(context)) break
      const hasNewWorks = await importWorks(context, job, query)
      if (hasNewWorks) [match = null] = await findWorksForRows(context.db, [row])
    }
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    job.unansweredSince ??= startedAt
    if (!match && job.attempts < maxAutomaticAttempts) return { state: 'retrying', workId: null }
  }
  return match && { state: 'found', workId: match.workId }
}

async function importWorks(context: CatalogueContext, job: Job, query: CatalogueQuery): Promise<boolean> {
  const isOutageTooLong = job.unansweredSince && job.unansweredSince <= ago(maxOutageMs)
  if (isOutageTooLong) throw new CatalogueUnavailable()
  const { ids, covers } = await searchOutside(context, query, 3)
  job.unansweredSince = undefined
  await fetchCovers(context, covers, 0)
  return ids.length > 0
}

function catalogueQueries(row: ImportedRow, storedMatch: Match | null): CatalogueQuery[] {
  const { title, authors: [author], series, isbn } = row
  // Many of its works have no subtitle.
  const titles = storedMatch ? [title] : [title, ...shorterTitles(title, series)]
  const titleQueries = title && author ? titles.map(each => ({ title: each, author })) : []
  return isbn && !storedMatch ? [{ isbn }, ...titleQueries] : titleQueries
}
