import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { addEditions, findOrAddWorks } from '../books/works'
import { rows, type Db } from '../db'
import type { ImportedRow } from '../db/schema'
import { toWorkFacts } from './findWorksForRows'

export interface MatchedRow { place: number, row: ImportedRow, workId: Id }

/** If rows with different titles match one work, those matched only by ISBN or part of a title get their own works. */
export async function separateWronglyMatchedRows(db: Db, jobId: Id) {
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

/** Creates a work for each row, and stores its id with the row. */
export async function createWorks(tx: Db, jobId: Id, batch: Omit<MatchedRow, 'workId'>[]) {
  const workIds = await findOrAddWorks(tx, batch.map(({ row }) => ({ ...toWorkFacts(row), editions: [] })))
  const createdWorks = batch.map(({ place }, index) => ({ place, id: workIds[index] }))
  await tx.execute(sql`
    update import_rows set work_id = created_work.id
    from json_to_recordset(${JSON.stringify(createdWorks)}::json) as created_work (place int, id uuid)
    where job_id = ${jobId} and import_rows.place = created_work.place`)
}

export async function addEditionsOfCopies(tx: Db, newRows: MatchedRow[]) {
  // Searches find the copies by their ISBNs. These may be wrong, so they never identify other readers' books.
  await addEditions(tx, newRows.map(({ workId, row: { isbn, pages } }) =>
    ({ workId, editions: isbn ? [{ isbn, pages, isUnverified: true }] : [] })))
}

/** Stores the series of works that have none yet, so that searches for its name find all volumes. */
export async function saveSeries(tx: Db, matchedRows: MatchedRow[]) {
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

/**
 * Corrects titles from earlier versions, which cut The Court (Harbour (2011), #1) at its last bracket. Other readers
 * may have added the work with the cut title, so their copies are corrected, too.
 */
export async function completeCutTitles(tx: Db, reader: Id, newRows: MatchedRow[]): Promise<Id[]> {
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
