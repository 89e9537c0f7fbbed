import { sql } from 'drizzle-orm'
import type { ImportSource } from '@contract/keys'
import type { Id, ImportJob } from '@contract/records'
import type { CatalogueContext } from '../books/outsideCatalogue/client'
import { ago } from '../clock'
import { firstRow, queryJsonList, queryJson, type Db, type JsonText } from '../db'
import { importJobs, type ImportedRow } from '../db/schema'
import { ApiError, requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { instant, jsonObject } from '../records/jsonObject'
import { hasRowsInStates, lockTimeoutMs } from './commit'
import { startMatching } from './matchInBackground'
import { readExport } from './sources'

/** The record for queries from `jobsWithCounts`. Its counts leave out rows that were added to the library. */
const jobRecord = jsonObject<ImportJob>({
  id: importJobs.id,
  source: importJobs.source,
  status: sql`case when pending > 0 then 'matching' when retrying > 0 then 'retrying' else 'ready' end`,
  total: sql`total`,
  pending: sql`pending`,
  retrying: sql`retrying`,
  found: sql`found`,
  review: sql`review`,
  missing: sql`missing`,
  nextAttemptAt: instant(importJobs.nextAttemptAt),
})

/** Rows that are found after the reader has committed the import are added automatically, so they count as retrying. */
const jobsWithCounts = sql`import_jobs cross join lateral (
  select count(*) as total, count(*) filter (where state = 'pending') as pending,
    count(*) filter (where state = 'retrying') as retrying, count(*) filter (where state = 'found') as found,
    count(*) filter (where state = 'review') as review, count(*) filter (where state = 'missing') as missing
  from (
    select case when committed_at is not null and state in ('found', 'review') then 'retrying' else state end as state
    from import_rows where job_id = import_jobs.id and state <> 'added') remaining_rows) counts`

/** Returns imports that aren't committed yet, or that still have rows to retry. */
export function loadImportJobs(db: Db, reader: Id): Promise<JsonText<ImportJob[]>> {
  return queryJsonList<ImportJob>(db, sql`
    select ${jobRecord} as record from ${jobsWithCounts}
    where import_jobs.user_id = ${reader} and (import_jobs.committed_at is null or retrying > 0)
    order by import_jobs.created_at desc, import_jobs.id`)
}

export async function loadImportJob(db: Db, reader: Id, id: Id): Promise<JsonText<ImportJob>> {
  return requireFound(await queryJson<ImportJob>(db, sql`
    select ${jobRecord} from ${jobsWithCounts} where import_jobs.id = ${id} and import_jobs.user_id = ${reader}`))
}

/** Stores the rows of a file and starts to match them. Replaces an unfinished import from the same service. */
export async function startImport(context: CatalogueContext, reader: Id, source: ImportSource, csv: string) {
  const { db } = context
  const importedRows = await readExport(source, csv)
  if (!importedRows) throw new ApiError('invalid_body', 'csv')
  const jobId = await libraryTransaction(db, reader, async tx => {
    await deleteUnfinishedImport(tx, reader, source)
    return storeRows(tx, reader, source, importedRows)
  })
  // Updates the planner's statistics. Otherwise, each batch would read all of the new rows.
  await db.execute(sql`analyze import_rows`)
  const job = await loadImportJob(db, reader, jobId)
  await startMatching(context, jobId)
  return job
}

/** Throws if the rows of the import are still being matched or added. */
async function deleteUnfinishedImport(tx: Db, reader: Id, source: ImportSource) {
  const isFromSameSource = sql`user_id = ${reader} and source = ${source}`
  const isBeingCommitted = sql`committing_at > ${ago(lockTimeoutMs).toISOString()}`
  const runningImport = await firstRow(tx, sql`
    select from import_jobs where ${isFromSameSource} and (${hasRowsInStates('pending')} or ${isBeingCommitted})`)
  if (runningImport) throw new ApiError('import_running')
  await tx.execute(sql`
    delete from import_jobs
    where ${isFromSameSource} and (committed_at is null or ${hasRowsInStates('retrying', 'found', 'review')})`)
}

async function storeRows(tx: Db, reader: Id, source: ImportSource, importedRows: ImportedRow[]): Promise<Id> {
  const [job] = await tx.insert(importJobs).values({ userId: reader, source }).returning({ id: importJobs.id })
  const { id: jobId } = requireFound(job)
  await tx.execute(sql`
    insert into import_rows (job_id, place, "row")
    select ${jobId}, place - 1, "row"
    from json_array_elements(${JSON.stringify(importedRows)}::json) with ordinality as imported ("row", place)`)
  return jobId
}
