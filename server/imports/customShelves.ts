import { randomUUID } from 'node:crypto'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { now } from '../clock'
import { rows, type Db } from '../db'
import { customShelves, type ImportedRow } from '../db/schema'
import { insertMany } from '../db/write'

/** The reader's own shelves by their names in lower case. */
export type CustomShelves = Map<string, Id>

/** Of a file that has more, those with most books. */
const mostShelves = 50

const keyOf = (name: string) => name.toLowerCase()

/**
 * Finds the shelves that a file names, and makes those that the reader doesn't have yet. Those that were made for an
 * earlier part of the file, and are gone, were deleted or renamed.
 */
export async function findOrCreateShelves(tx: Db, reader: Id, jobId: Id): Promise<CustomShelves> {
  const lists = await rows<{ names: string[], isAdded: boolean }>(tx, sql`
    select "row" -> 'shelves' as names, state = 'added' as "isAdded" from import_rows
    where job_id = ${jobId} and state in ('found', 'review', 'added') and "row" -> 'shelves' <> '[]' order by place`)
  const named = new Map<string, { name: string, books: number }>()
  for (const name of lists.flatMap(({ names }) => names)) {
    const shelf = named.get(keyOf(name)) ?? { name, books: 0 }
    named.set(keyOf(name), { ...shelf, books: shelf.books + 1 })
  }
  const made = new Set(lists.flatMap(({ names, isAdded }) => isAdded ? names.map(keyOf) : []))
  const own = await rows<{ id: Id, name: string }>(tx, sql`
    select id, name from custom_shelves where user_id = ${reader} order by created_at desc, id desc`)
  const shelves = new Map(own.flatMap(({ id, name }) => named.has(keyOf(name)) ? [[keyOf(name), id]] : []))
  const missing = [...named].filter(([key]) => !shelves.has(key) && !made.has(key))
    .sort(([, a], [, b]) => b.books - a.books).slice(0, Math.max(0, mostShelves - shelves.size))
    // They stand in the order in which they were made.
    .map(([key, { name }], at) => ({ key, id: randomUUID(), name, createdAt: new Date(now().getTime() + at + 1) }))
  await insertMany(tx, customShelves, missing.map(({ key: _, ...shelf }) => ({ ...shelf, userId: reader })))
  return new Map([...shelves, ...missing.map(({ key, id }): [string, Id] => [key, id])])
}

/** Puts books behind those that stand on these shelves already, and answers the works that are new on one. */
export async function addToShelves(
  tx: Db, reader: Id, shelves: CustomShelves, books: { row: ImportedRow, workId: Id }[],
): Promise<Id[]> {
  const wanted = books.flatMap(({ row, workId }, at) =>
    (row.shelves ?? []).map(name => ({ shelf: shelves.get(keyOf(name)), work: workId, at })))
  if (!wanted.length) return []
  const placed = await rows<{ id: Id }>(tx, sql`
    with wanted as (
      select shelf, work, min(at) as at
      from json_to_recordset(${JSON.stringify(wanted)}::json) as given (shelf uuid, work uuid, at int)
      where shelf is not null group by shelf, work
    ), placed as (
      insert into shelf_books (shelf_id, user_book_id, place)
      select shelf, user_books.id, row_number() over (partition by shelf order by at)
        + (select coalesce(max(place), 0) from shelf_books where shelf_id = shelf)
      from wanted join user_books on user_id = ${reader} and work_id = work and newest
      where not exists (
        select from shelf_books join user_books readings on readings.id = user_book_id
        where shelf_id = shelf and readings.work_id = work)
      returning user_book_id
    )
    select distinct work_id as id from placed join user_books on user_books.id = user_book_id`)
  return placed.map(({ id }) => id)
}
