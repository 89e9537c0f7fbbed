import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown } from '../background'
import { awardBadges } from '../badges/award'
import { addEditions, addWorks } from '../books/works'
import { ago, todayIn, minute, now } from '../clock'
import { firstRow, sqlArray, rows, type Db } from '../db'
import { reviews, userBooks, workRatings, type ImportedRow } from '../db/schema'
import { insertMany, updateMany } from '../db/write'
import type { Reader as Caller } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { move } from '../library/readingChanges'
import { libraryTransaction, notifyFellowReaders } from '../library/readings'
import { publishEvent } from '../live'
import { addToShelves, findOrCreateShelves, type CustomShelves } from './customShelves'
import { dedupeAcrossImports } from './dedupeAcrossImports'
import { factsOf } from './findWorksForRows'
import type { ReadingFacts } from './importedReadings'
import { newReadingColumns, mergeReadings } from './mergeReadings'

type Reader = Pick<Caller, 'id' | 'timeZone'>
interface Committed { added: number, updated: number }
/** Works that are new on the shelves, and those of which more is known there. */
interface Shelved { added: Set<Id>, updated: Set<Id> }
interface Match { place: number, row: ImportedRow, workId: Id }

/**
 * Puts all matched rows onto the shelves, some books at a time: the embedded database answers nobody else meanwhile.
 * Each step is whole, a repeat goes on where a failure has ended it, and nothing is added twice.
 */
export async function commitImport(db: Db, reader: Reader, jobId: Id): Promise<Committed> {
  await libraryTransaction(db, reader.id, tx => begin(tx, reader.id, jobId))
  const sum = { added: 0, updated: 0 }
  try {
    await dedupeAcrossImports(db, reader.id, jobId)
    await partOthers(db, jobId)
    await makeWorks(db, jobId)
    const shelves = await libraryTransaction(db, reader.id, tx => findOrCreateShelves(tx, reader.id, jobId))
    const shelveNext = () => libraryTransaction(db, reader.id, tx => shelveSome(tx, reader, jobId, shelves))
    // The next start adds the rest.
    for (let step; !isShuttingDown() && (step = await shelveNext());) {
      sum.added += step.added
      sum.updated += step.updated
      await pauseForRequests()
    }
  } finally {
    await db.execute(sql`update import_jobs set committing_at = null where id = ${jobId}`)
  }
  if (sum.added || sum.updated) {
    await countAnew(db)
    const cause = { today: todayIn(reader.timeZone), fromImport: true }
    await libraryTransaction(db, reader.id, tx => awardBadges(tx, reader.id, cause))
  }
  return sum
}

/** A server that has not been heard of for so long is gone, and another goes on with its jobs. */
export const lockTimeout = minute

/** Once a reader has added an import, what is found later comes onto the shelves by itself. */
export async function commitLateMatches(db: Db) {
  const jobs = await rows<{ jobId: Id, reader: Reader }>(db, sql`
    select import_jobs.id as "jobId", json_build_object('id', users.id, 'timeZone', time_zone) as reader
    from import_jobs join users on users.id = user_id
    where committed_at is not null and (committing_at is null or committing_at <= ${ago(lockTimeout).toISOString()})
      and exists (select from import_rows where job_id = import_jobs.id and state in ('found', 'review'))`)
  for (const { jobId, reader } of isShuttingDown() ? [] : jobs) {
    runInBackground(async () => {
      const { added, updated } = await commitImport(db, reader, jobId)
      if (added || updated) await publishEvent(db, { kind: 'changed', to: [reader.id] })
    })
  }
}

/** Until the planner knows of so many rows, it goes through all of them for each: a new status would take seconds. */
async function countAnew(db: Db) {
  for (const table of [userBooks, workRatings, reviews]) {
    await db.execute(sql`analyze ${table}`)
    await pauseForRequests()
  }
}

/** From now on no other file takes the job's place. */
async function begin(tx: Db, reader: Id, jobId: Id) {
  requireFound(await firstRow(tx, sql`select from import_jobs where id = ${jobId} and user_id = ${reader}`))
  if (await firstRow(tx, sql`select from import_rows where job_id = ${jobId} and state = 'pending' limit 1`)) {
    throw new ApiError('import_running')
  }
  await noteCommit(tx, jobId)
}

async function noteCommit(tx: Db, jobId: Id) {
  const moment = now().toISOString()
  await tx.execute(sql`update import_jobs set committed_at = ${moment}, committing_at = ${moment} where id = ${jobId}`)
}

/**
 * Two rows become one book only when both have its title. One with another title was found by its number or by the
 * beginning of its title, and gets a work of its own.
 */
async function partOthers(db: Db, jobId: Id) {
  await db.execute(sql`
    with claims as materialized (
      select place, state, work_id, search_key("row" ->> 'title') as title from import_rows
      where job_id = ${jobId} and work_id is not null
    )
    update import_rows set work_id = null, "row" = jsonb_set("row", '{isbn}', 'null')
    from claims join works on works.id = claims.work_id
    where job_id = ${jobId} and import_rows.place = claims.place and claims.state in ('found', 'review')
      and strpos(search_text, '| ' || claims.title || ' |') = 0
      and exists (select from claims other where other.work_id = claims.work_id and other.title <> claims.title)`)
}

/** A small call asks the database some times. Without a pause that long it would wait for a step each time. */
const pauseForRequests = () => wait(20)

/** Books of one step, or their readings. */
const step = 250
/** New authors of one step: a row may name fifty. */
const mostNames = 500

/** Rows that no catalogue knew make their works. */
async function makeWorks(db: Db, jobId: Id) {
  for (let made = 1; made;) {
    made = await db.transaction(async tx => {
      const next = await rows<{ place: number, row: ImportedRow }>(tx, sql`
        select place, "row" from import_rows
        where job_id = ${jobId} and state in ('found', 'review') and work_id is null order by place limit ${step}`)
      let names = 0
      const unknown = next.filter(({ row }) => (names += row.authors.length) <= mostNames)
      const ids = await addWorks(tx, unknown.map(({ row }) => ({ ...factsOf(row), editions: [] })))
      await tx.execute(sql`
        update import_rows set work_id = made.id
        from json_to_recordset(${JSON.stringify(unknown.map(({ place }, at) => ({ place, id: ids[at] })))}::json)
          as made (place int, id uuid)
        where job_id = ${jobId} and import_rows.place = made.place`)
      await noteCommit(tx, jobId)
      return unknown.length
    })
    await pauseForRequests()
  }
}

/** Null when no rows are left. */
async function shelveSome(tx: Db, reader: Reader, jobId: Id, shelves: CustomShelves): Promise<Committed | null> {
  const next = await rows<{ id: Id }>(tx, sql`
    select id from (
      select work_id as id, sum(sum(greatest(1, jsonb_array_length("row" -> 'readings')))) over (
        order by work_id rows between unbounded preceding and 1 preceding) as before
      from import_rows where job_id = ${jobId} and state in ('found', 'review') and work_id is not null group by work_id
    ) works where coalesce(before, 0) < ${step}`)
  if (!next.length) return null
  const ofNext = sql`job_id = ${jobId} and work_id = any(${sqlArray(next.map(work => work.id), 'uuid')})`
  const earlier = await rows<Match>(tx, sql`
    select place, "row", work_id as "workId" from import_rows where ${ofNext} and state = 'added' order by place`)
  const matches = await rows<Match>(tx, sql`
    update import_rows set state = 'added' where ${ofNext} and state in ('found', 'review')
    returning place, "row", work_id as "workId"`)
  await noteCommit(tx, jobId)
  matches.sort((a, b) => a.place - b.place)
  // The reader's copies are found by their numbers, too. A wrong one in a file makes nobody else's book another.
  await addEditions(tx, matches.map(({ workId, row: { isbn, pages } }) =>
    ({ workId, editions: isbn ? [{ isbn, pages, typed: true }] : [] })))
  const { added, updated } = await putInLibrary(tx, reader, matches, earlier)
  const grouped = await addToShelves(tx, reader.id, shelves, matches)
  await notifyFellowReaders(tx, reader.id, next.map(work => work.id))
  return { added: added.size, updated: new Set([...updated, ...grouped.filter(id => !added.has(id))]).size }
}

function byWork(matches: Match[]): Map<Id, ImportedRow[]> {
  const rowsOf = new Map<Id, ImportedRow[]>()
  for (const { workId, row } of matches) rowsOf.set(workId, [...rowsOf.get(workId) ?? [], row])
  return rowsOf
}

/** `earlier`: rows of the file that were put there while these had to wait. */
async function putInLibrary(tx: Db, reader: Reader, matches: Match[], earlier: Match[]): Promise<Shelved> {
  const [rowsOf, earlierOf] = [byWork(matches), byWork(earlier)]
  const today = todayIn(reader.timeZone)
  const added: (typeof userBooks.$inferInsert)[] = []
  const changed: ReadingFacts[] = []
  const retold: Pick<typeof userBooks.$inferSelect, 'id' | 'toldDays'>[] = []
  const written: (typeof reviews.$inferInsert)[] = []
  const shelved: Shelved = { added: new Set(), updated: new Set() }
  for (const { workId, pages, stars, readings: before } of await inLibrary(tx, reader.id, [...rowsOf.keys()])) {
    const told = rowsOf.get(workId) ?? []
    // Of several copies the one that was read, and not one that waits.
    const title = (told.find(row => row.status !== 'tbr') ?? told[0])?.title || null
    const rated = told.map(row => ({ ...row, rating: row.rating ?? stars }))
    const after = mergeReadings(before, rated, earlierOf.get(workId))
    // Nobody sees on which days an import has told of a reading.
    const news = after.filter(reading =>
      !before.some(each => isDeepStrictEqual({ ...each, toldDays: reading.toldDays }, reading)))
    retold.push(...after.flatMap(({ id, toldDays }) =>
      id && before.some(each => each.id === id && each.toldDays.length < toldDays.length) ? [{ id, toldDays }] : []))
    for (const reading of news) {
      const { id = randomUUID(), review } = reading
      if (reading.id) changed.push(reading)
      else added.push({ ...newReadingColumns(reading, pages, today), id, userId: reader.id, workId, title })
      const isReviewed = before.some(each => each.id === id && each.review !== null)
      const spoiler = told.some(row => row.spoiler === true && row.review === review)
      if (review !== null && !isReviewed) written.push({ userBookId: id, text: review, spoiler, visibility: 'friends' })
    }
    if (news.length) shelved[before.length ? 'updated' : 'added'].add(workId)
  }
  await changeReadings(tx, reader.id, changed)
  await updateMany(tx, userBooks, retold)
  await insertMany(tx, userBooks, added)
  if (shelved.updated.size) await hideAll(tx, reader.id, [...shelved.updated])
  await insertMany(tx, reviews, written)
  return shelved
}

function inLibrary(tx: Db, reader: Id, workIds: Id[]) {
  interface Stored {
    workId: Id
    pages: number | null
    /** Given in passing, before it stood on a shelf. */
    stars: number | null
    readings: ReadingFacts[]
  }
  return rows<Stored>(tx, sql`
    select works.id as "workId", pages, readings,
      (select rating from quick_ratings where user_id = ${reader} and work_id = works.id) as stars
    from works cross join lateral (
      select coalesce(json_agg(json_build_object('id', id, 'rereadIndex', reread_index, 'status', status,
        'startedOn', started_on, 'finishedOn', finished_on, 'addedOn', added_on, 'rating', rating, 'format', format,
        'pageCount', page_count, 'review', text, 'toldDays', told_days, 'gaveUpOn', gave_up_at::date,
        'untouched', imported and last_read_at is null) order by reread_index), '[]') as readings
      from user_books left join reviews on user_book_id = id where user_id = ${reader} and work_id = works.id
    ) stored
    where works.id = any(${sqlArray(workIds, 'uuid')})`)
}

/** A book that is marked private is so in every reading. */
async function hideAll(tx: Db, reader: Id, workIds: Id[]) {
  await tx.execute(sql`
    update user_books set private = true, private_at = marked.private_at from user_books marked
    where user_books.user_id = ${reader} and not user_books.private and marked.user_id = ${reader} and marked.private
      and marked.work_id = user_books.work_id and user_books.work_id = any(${sqlArray(workIds, 'uuid')})`)
}

async function changeReadings(tx: Db, reader: Id, changed: ReadingFacts[]) {
  if (!changed.length) return
  const stored = await tx.select().from(userBooks)
    .where(sql`user_books.id = any(${sqlArray(changed.flatMap(({ id }) => id ?? []), 'uuid')})`)
  const after = stored.map(before => changedColumns(before, requireFound(changed.find(({ id }) => id === before.id))))
  // No two readings of a work may have one index, even for a moment: the new ones are negative until all are there.
  await updateMany(tx, userBooks, after.map(each => ({ ...each, rereadIndex: -1 - each.rereadIndex })))
  await tx.execute(sql`
    update user_books set reread_index = -1 - reread_index where user_id = ${reader} and reread_index < 0`)
  await tx.execute(sql`
    delete from home_books using user_books
    where user_book_id = user_books.id and user_books.user_id = ${reader} and status <> 'reading'`)
}

/** What was read, begun or given up elsewhere is moved as by hand, but on the days of the file. */
function changedColumns(before: typeof userBooks.$inferSelect, reading: ReadingFacts) {
  const { status, startedOn, finishedOn, rating, format, pageCount, rereadIndex } = reading
  const { progressPage, percent, pageBefore, percentBefore, startedFromTbrOn, gaveUpAt } = {
    ...before,
    ...move({ ...before, pageTotal: pageCount ?? before.totalPages }, status, before.addedOn),
    ...status !== before.status && { gaveUpAt: status === 'dnf' ? now() : null },
    ...before.status === 'tbr' && { startedFromTbrOn: startedOn },
  }
  return {
    id: before.id, status, startedOn, finishedOn, rating, format, pageCount, rereadIndex, progressPage, percent,
    pageBefore, percentBefore, startedFromTbrOn, gaveUpAt, updatedAt: now(),
  }
}
