/*
 * Puts imported books on the reader's custom shelves. First findOrCreateShelves maps the shelf
 * names of an import to ids, reusing stored shelves and creating missing ones. Then addToShelves
 * can use this map for one batch of books after another, and skips names that it lacks. The books
 * need their rows in user_books by then, since shelves refer to readings, not to works.
 */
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

/**
 * Stored and imported names must both pass through this, or shelves that differ only in case would
 * be created twice.
 */
const normalizeShelfName = (name: string) => name.toLowerCase()

interface ImportedShelf {
  name: string
  bookCount: number
  /** Whether a row that was added before has this shelf. The reader may have deleted or renamed the shelf since. */
  wasImportedBefore: boolean
}

export async function findOrCreateShelves(tx: Db, reader: Id, jobId: Id): Promise<CustomShelves> {
  const importedShelves = await loadImportedShelves(tx, jobId)
  const storedShelves = await rows<{ id: Id, name: string }>(tx, sql`
    select id, name from custom_shelves where user_id = ${reader} order by created_at, id`)
  const shelfIds: CustomShelves = new Map()
  for (const { id, name } of storedShelves) {
    const key = normalizeShelfName(name)
    // Stored shelves come oldest first, so if both Poetry and poetry exist, the older one gets the
    // books.
    const isOldestWithName = !shelfIds.has(key)
    if (isOldestWithName && importedShelves.has(key)) shelfIds.set(key, id)
  }

  // A shelf that was imported before but isn't stored under its name stays out of the map, so a
  // retry doesn't bring it back.
  const missingShelves = [...importedShelves.values()]
    .filter(({ name, wasImportedBefore }) => !wasImportedBefore && !shelfIds.has(normalizeShelfName(name)))
  // Reused shelves count towards the limit: with 48 of them, only the two largest missing ones are
  // created. The lower bound of 0 matters because slice would take a negative end as counted from
  // the back.
  const largestFirst = missingShelves.sort((a, b) => b.bookCount - a.bookCount)
  // Shelves are sorted by creation time, so each gets a different one.
  const newShelves = largestFirst.slice(0, Math.max(0, maxShelves - shelfIds.size)).map(({ name }, index) =>
    ({ id: randomUUID(), name, userId: reader, createdAt: new Date(now().getTime() + index + 1) }))
  await insertMany(tx, customShelves, newShelves)
  // Adds the new shelves to the map, so that addToShelves needn't tell them from reused ones.
  for (const { id, name } of newShelves) shelfIds.set(normalizeShelfName(name), id)
  return shelfIds
}

async function loadImportedShelves(tx: Db, jobId: Id): Promise<Map<string, ImportedShelf>> {
  const importedRows = await rows<{ names: string[], isAdded: boolean }>(tx, sql`
    select "row" -> 'shelves' as names, state = 'added' as "isAdded" from import_rows
    where job_id = ${jobId} and state in ('found', 'review', 'added') and "row" -> 'shelves' <> '[]' order by place`)
  const shelves = new Map<string, ImportedShelf>()
  for (const { names, isAdded } of importedRows) {
    for (const name of names) {
      const key = normalizeShelfName(name)
      // Rows come in file order, so the first spelling names the shelf: SciFi and later scifi
      // become one shelf SciFi with a count of 2.
      const shelf = shelves.get(key) ?? { name, bookCount: 0, wasImportedBefore: false }
      shelf.bookCount++
      if (isAdded) shelf.wasImportedBefore = true
      shelves.set(key, shelf)
    }
  }
  return shelves
}

/** Adds books at the end of their custom shelves, and returns the works that are new on one. */
export async function addToShelves(
  tx: Db, reader: Id, shelves: CustomShelves, books: { row: ImportedRow, workId: Id }[],
): Promise<Id[]> {
  // If a name has no shelf, its id is undefined and JSON.stringify omits it. The query then reads
  // null and drops the placement. The index keeps the order of the books, so callers pass them in
  // file order.
  const placements = books.flatMap(({ row, workId }, index) => (row.shelves ?? []).map(name =>
    ({ shelf_id: shelves.get(normalizeShelfName(name)), work_id: workId, file_order: index })))
  if (!placements.length) return []
  // Several rows of one work become one placement, at the earliest position. New books follow the
  // highest place: after 7 come 8 and 9. The check for existing books compares works, so a work
  // whose older reading is on the shelf isn't added again.
  const newWorksOnShelves = await rows<{ id: Id }>(tx, sql`
    with imported as (
      select shelf_id, work_id, min(file_order) as file_order
      from json_to_recordset(${JSON.stringify(placements)}::json) as placements (shelf_id uuid, work_id uuid, file_order int)
      where shelf_id is not null group by shelf_id, work_id
    ), added as (
      insert into shelf_books (shelf_id, user_book_id, place)
      select imported.shelf_id, user_books.id,
        (select coalesce(max(place), 0) from shelf_books where shelf_books.shelf_id = imported.shelf_id)
          + row_number() over (partition by imported.shelf_id order by imported.file_order)
      from imported join user_books on user_id = ${reader} and user_books.work_id = imported.work_id and newest
      where not exists (
        select from shelf_books join user_books readings on readings.id = shelf_books.user_book_id
        where shelf_books.shelf_id = imported.shelf_id and readings.work_id = imported.work_id)
      returning user_book_id
    )
    select distinct work_id as id from added join user_books on user_books.id = added.user_book_id`)
  return newWorksOnShelves.map(({ id }) => id)
}
