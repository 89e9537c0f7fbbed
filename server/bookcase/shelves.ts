/*
 * Lists, creates, refills and deletes a reader's custom shelves. Adding and replacing both end in
 * `putOnShelf`, which checks the books and stores their order as the caller sent it. The writing
 * functions each do their steps in one `libraryTransaction`.
 */
import { and, eq, sql } from 'drizzle-orm'
import type { CustomShelf, Id } from '@contract/records'
import type { NewShelf } from '@contract/requests/bookcase'
import { firstRow, queryJsonList, sqlArray, type Db, type JsonText } from '../db'
import { customShelves, shelfBooks, shelfPlaces } from '../db/schema'
import { ApiError } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { jsonObject } from '../records/jsonObject'
import { requireCustomShelf } from './tabs'

export function loadCustomShelves(db: Db, reader: Id): Promise<JsonText<CustomShelf[]>> {
  const shelf = jsonObject<CustomShelf>({
    id: customShelves.id,
    name: customShelves.name,
    count: sql`(select count(*) from shelf_books where shelf_books.shelf_id = custom_shelves.id)`,
  })
  return queryJsonList<CustomShelf>(db, sql`
    select ${shelf} as record from custom_shelves where custom_shelves.user_id = ${reader}
    order by custom_shelves.created_at, custom_shelves.id`)
}

export function addShelf(
  db: Db, reader: Id, { id: idFromClient, name, userBookIds }: NewShelf,
): Promise<CustomShelf> {
  return libraryTransaction(db, reader, async tx => {
    // A repeated request with the same id hits the conflict and returns no row. The shelf is then
    // looked up instead, which fails with `not_found` if the id belongs to another reader.
    const [addedShelf] = await tx.insert(customShelves).values({ id: idFromClient, userId: reader, name })
      .onConflictDoNothing().returning()
    const { id } = addedShelf ?? await requireCustomShelf(tx, reader, idFromClient)
    await putOnShelf(tx, reader, id, userBookIds)
    return { id, name, count: userBookIds.length }
  })
}

export function replaceShelfBooks(db: Db, reader: Id, shelfId: Id, userBookIds: Id[]): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    await requireCustomShelf(tx, reader, shelfId)
    // For an empty list `<> all` is true for every row, so the shelf is emptied. The bare column
    // name fits both deletes below.
    const isRemoved = sql`user_book_id <> all(${sqlArray(userBookIds, 'uuid')})`
    await tx.delete(shelfBooks).where(and(eq(shelfBooks.shelfId, shelfId), isRemoved))
    await tx.delete(shelfPlaces).where(and(eq(shelfPlaces.userId, reader), eq(shelfPlaces.tab, shelfId), isRemoved))
    await putOnShelf(tx, reader, shelfId, userBookIds)
  })
}

async function putOnShelf(tx: Db, reader: Id, shelfId: Id, userBookIds: Id[]) {
  const ownBooks = await firstRow<{ count: number }>(tx, sql`
    select count(*)::int as count from user_books
    where user_books.user_id = ${reader} and user_books.id = any(${sqlArray(userBookIds, 'uuid')})`)
  // The query counts each matching book once, so a foreign, unknown or repeated id makes the
  // numbers differ: the same id twice counts as 1 against a length of 2.
  if (ownBooks?.count !== userBookIds.length) throw new ApiError('not_found')
  // Numbers the places from 1 in list order. A book already on the shelf gets its new place.
  await tx.execute(sql`
    insert into shelf_books (shelf_id, user_book_id, place)
    select ${shelfId}, id, place from unnest(${sqlArray(userBookIds, 'uuid')}) with ordinality as books (id, place)
    on conflict (shelf_id, user_book_id) do update set place = excluded.place`)
}

export function removeShelf(db: Db, reader: Id, shelfId: Id): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    await requireCustomShelf(tx, reader, shelfId)
    // `tab` holds the shelf's id here, just as it holds the key of a built-in shelf.
    await tx.delete(shelfPlaces).where(and(eq(shelfPlaces.userId, reader), eq(shelfPlaces.tab, shelfId)))
    await tx.delete(customShelves).where(eq(customShelves.id, shelfId))
  })
}
