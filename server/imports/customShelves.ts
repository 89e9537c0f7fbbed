import { randomUUID } from 'node:crypto'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { now } from '../clock'
import { rows, type Db } from '../db'
import { customShelves, type ImportedRow } from '../db/schema'
import { insertMany } from '../db/write'

/** Ids of the reader's custom shelves by their names in lower case. */
export type CustomShelves = Map<string, Id>

/** If a file has more shelves, only those with the most books are created. */
const maxShelves = 50

const keyOf = (name: string) => name.toLowerCase()

/** Shelves of rows that were added before aren't created again: the reader has deleted or renamed them since. */
export async function findOrCreateShelves(tx: Db, reader: Id, jobId: Id): Promise<CustomShelves> {
  const importedRows = await rows<{ names: string[], isAdded: boolean }>(tx, sql`
    select "row" -> 'shelves' as names, state = 'added' as "isAdded" from import_rows
    where job_id = ${jobId} and state in ('found', 'review', 'added') and "row" -> 'shelves' <> '[]' order by place`)
  const importedShelves = countBooksByShelf(importedRows.flatMap(({ names }) => names))
  const keysOfAddedRows = new Set(importedRows.flatMap(({ names, isAdded }) => isAdded ? names.map(keyOf) : []))
  const storedShelves = await rows<{ id: Id, name: string }>(tx, sql`
    select id, name from custom_shelves where user_id = ${reader} order by created_at desc, id desc`)
  const existingShelves = storedShelves.filter(({ name }) => importedShelves.has(keyOf(name)))
  const existingIds = new Map(existingShelves.map(({ id, name }) => [keyOf(name), id]))

  const missingShelves = [...importedShelves.values()]
    .filter(({ name }) => !existingIds.has(keyOf(name)) && !keysOfAddedRows.has(keyOf(name)))
    .sort((a, b) => b.bookCount - a.bookCount)
  const newShelves = missingShelves.slice(0, Math.max(0, maxShelves - existingIds.size)).map(({ name }, index) => ({
    // Shelves are sorted by creation time, so each gets its own.
    id: randomUUID(), name, userId: reader, createdAt: new Date(now().getTime() + index + 1),
  }))
  await insertMany(tx, customShelves, newShelves)
  return new Map([...existingIds, ...newShelves.map(({ id, name }) => [keyOf(name), id] as const)])
}

function countBooksByShelf(names: string[]): Map<string, { name: string, bookCount: number }> {
  const shelves = new Map<string, { name: string, bookCount: number }>()
  for (const name of names) {
    const shelf = shelves.get(keyOf(name)) ?? { name, bookCount: 0 }
    shelves.set(keyOf(name), { ...shelf, bookCount: shelf.bookCount + 1 })
  }
  return shelves
}

/** Adds books at the end of their custom shelves, and returns the works that are new on one. */
export async function addToShelves(
  tx: Db, reader: Id, shelves: CustomShelves, books: { row: ImportedRow, workId: Id }[],
): Promise<Id[]> {
  const placements = books.flatMap(({ row, workId }, index) =>
    (row.shelves ?? []).map(name => ({ shelf: shelves.get(keyOf(name)), work: workId, file_order: index })))
  if (!placements.length) return []
  const isOnShelf = sql`exists (
    select from shelf_books join user_books readings on readings.id = user_book_id
    where shelf_id = shelf and readings.work_id = work)`
  const lastPlaceOnShelf = sql`(select coalesce(max(place), 0) from shelf_books where shelf_id = shelf)`
  const shelvedWorks = await rows<{ id: Id }>(tx, sql`
    with wanted as (
      select shelf, work, min(file_order) as file_order
      from json_to_recordset(${JSON.stringify(placements)}::json) as placements (shelf uuid, work uuid, file_order int)
      where shelf is not null group by shelf, work
    ), placed as (
      insert into shelf_books (shelf_id, user_book_id, place)
      select shelf, user_books.id, ${lastPlaceOnShelf} + row_number() over (partition by shelf order by file_order)
      from wanted join user_books on user_id = ${reader} and work_id = work and newest
      where not ${isOnShelf}
      returning user_book_id
    )
    select distinct work_id as id from placed join user_books on user_books.id = user_book_id`)
  return shelvedWorks.map(({ id }) => id)
}
