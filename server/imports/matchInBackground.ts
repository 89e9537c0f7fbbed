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
const step = 12
/** So often the waiting rows are looked for by themselves, at ever longer intervals. */
const tries = 5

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
export async function startMatching(asking: CatalogueContext, jobId: Id, { byHand = false } = {}) {
  const job = await take(asking.db, jobId, byHand)
  if (job) runInBackground(() => lookThrough(asking, job))
}

/** Looks for the waiting rows at once, since a reader asks for it. */
export async function retryNow(asking: CatalogueContext, jobId: Id) {
  await forgetAway(asking.db)
  await startMatching(asking, jobId, { byHand: true })
}

/** Goes on with what a server has left undone, and with rows whose time has come. */
export async function resumeImports(asking: CatalogueContext) {
  const jobs = await rows<{ id: Id }>(asking.db, sql`
    select id from import_jobs where exists (
      select from import_rows where job_id = id and (state = 'pending' or state = 'retrying'
        and (next_attempt_at is null or next_attempt_at <= ${now().toISOString()})))`)
  for (const { id } of jobs) await startMatching(asking, id)
  await commitLateMatches(asking.db)
}

/** Of several servers and calls, one works on a job. */
async function take(db: Db, jobId: Id, byHand: boolean): Promise<Job | undefined> {
  const waits = (state: string) => sql`exists (select from import_rows where job_id = id and state = ${state})`
  return firstRow<Job>(db, sql`
    update import_jobs set worked_at = ${now().toISOString()}, next_attempt_at = null,
      attempts = attempts + case when ${byHand} or ${waits('pending')} then 0 else 1 end
    where id = ${jobId} and (worked_at is null or worked_at < ${ago(lockTimeout).toISOString()})
      and (${waits('pending')} or ${waits('retrying')})
    returning id, attempts, case when ${waits('pending')} then 'pending' else 'retrying' end as state`)
}

async function lookThrough(asking: CatalogueContext, job: Job) {
  const { db } = asking
  // Questions wait for their turn, and a step may take longer than others have lockTimeout.
  const pulse = setInterval(() => { stillAtWork(db, job).catch(() => {}) }, lockTimeout / 3)
  await lookThroughAll(asking, job).finally(() => clearInterval(pulse))
  await commitLateMatches(db)
}

const stillAtWork = (db: Db, { id }: Job) =>
  db.execute(sql`update import_jobs set worked_at = ${now().toISOString()} where id = ${id} and worked_at is not null`)

async function lookThroughAll(asking: CatalogueContext, job: Job) {
  const { db } = asking
  for (let last = -1; !isShuttingDown();) {
    const given = await rows<{ place: number, row: ImportedRow }>(db, sql`
      select place, "row" from import_rows where job_id = ${job.id} and state = ${job.state} and place > ${last}
      order by place limit ${step}`)
    if (!given.length) return finish(db, job)
    last = given.at(-1)?.place ?? last

    const known = await findWorksForRows(db, given.map(({ row }) => row))
    const answers = await Promise.all(given.map(({ row }, at) =>
      askFor(asking, job, row, known[at] ?? null)))
    const verdicts: (RowOutcome & { place: number })[] = []
    // One after another: whoever calls meanwhile waits for one of them, and not for all.
    for (const [at, { place, row }] of given.entries()) {
      verdicts.push({ place, ...answers[at] ?? await resolveUnmatchedRow(db, row) })
    }
    // What it could not ask for any more, it doesn't know.
    if (!isShuttingDown()) {
      await write(db, job, verdicts)
      await stillAtWork(db, job)
    }
    // The embedded database works in this very process: without a pause nobody else would be answered meanwhile.
    await yieldToEventLoop()
  }
  await db.execute(sql`update import_jobs set worked_at = null where id = ${job.id}`)
}

async function write(db: Db, { id, state }: Job, verdicts: (RowOutcome & { place: number })[]) {
  const given = JSON.stringify(verdicts.map(({ place, state, workId }) => ({ place, state, work_id: workId })))
  await db.execute(sql`
    update import_rows set state = verdict.state, work_id = verdict.work_id
    from json_to_recordset(${given}::json) as verdict (place int, state text, work_id uuid)
    where job_id = ${id} and import_rows.place = verdict.place and import_rows.state = ${state}`)
}

async function finish(db: Db, { id, attempts }: Job) {
  const wait = Math.min(5 * minute * 2 ** attempts, 6 * hour)
  await db.execute(sql`
    update import_jobs set worked_at = null, next_attempt_at = case
      when exists (select from import_rows where job_id = id and state = 'retrying')
      then ${new Date(now().getTime() + wait).toISOString()}::timestamptz end
    where id = ${id}`)
}

/** After so long without an answer the rest of the rows waits unasked: a long file would take hours. */
const longestSilence = minute

/** Null when no catalogue knows it. While the outside one is away, a row that needs it waits, but not for ever. */
async function askFor(
  asking: CatalogueContext, job: Job, row: ImportedRow, known: Match | null,
): Promise<RowOutcome | null> {
  const began = now()
  let match = known
  try {
    for (const question of questionsFor(row, known)) {
      if (match?.hasTitle || !isCatalogueConfigured(asking)) break
      if (job.unansweredSince && job.unansweredSince <= ago(longestSilence)) throw new CatalogueUnavailable()
      const { ids, covers } = await searchOutside(asking, question, 3)
      job.unansweredSince = undefined
      await fetchCovers(asking, covers, 0)
      if (ids.length) [match = null] = await findWorksForRows(asking.db, [row])
    }
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    job.unansweredSince ??= began
    if (!match && job.attempts < tries) return { state: 'retrying', workId: null }
  }
  return match && { state: 'found', workId: match.workId }
}

function questionsFor(row: ImportedRow, known: Match | null): CatalogueQuery[] {
  const { title, authors: [author], series, isbn } = row
  // Many of its works have no subtitle.
  const titles = known ? [title] : [title, ...shorterTitles(title, series)]
  return [...isbn && !known ? [{ isbn }] : [], ...title && author ? titles.map(each => ({ title: each, author })) : []]
}
