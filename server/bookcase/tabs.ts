import { and, eq, sql, type SQL } from 'drizzle-orm'
import { tabs, type Tab } from '@contract/keys'
import type { Id, ShelfTabBooks, UserBook } from '@contract/records'
import { id } from '@contract/requests/shared'
import { queryJson, sqlArray, type Db, type JsonText } from '../db'
import { customShelves, shelfPlaces } from '../db/schema'
import { ApiError, requireFound } from '../http/errors'
import { userBooksWithJoins, userBookRecord } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'

const isBuiltIn = (tab: string): tab is Tab => tabs.some(key => key === tab)

/** The built-in shelf of a book, for a query with `user_books`. */
export const tabOfBook = sql<Tab>`case user_books.status when 'paused' then 'reading' else user_books.status end`

/** Returns a condition on `user_books` for the books of a tab, or throws `not_found` if there is no such shelf. */
export async function tabCondition(db: Db, reader: Id, tab: string): Promise<SQL> {
  if (isBuiltIn(tab)) return sql`user_books.user_id = ${reader} and ${tabOfBook} = ${tab}`
  await requireCustomShelf(db, reader, tab)
  return sql`user_books.user_id = ${reader} and user_books.id in (
    select user_book_id from shelf_books where shelf_books.shelf_id = ${tab})`
}

export async function requireCustomShelf(db: Db, reader: Id, input: string | null | undefined) {
  const { data: shelfId } = id.safeParse(input)
  if (!shelfId) throw new ApiError('not_found')
  const [shelf] = await db.select().from(customShelves)
    .where(and(eq(customShelves.id, shelfId), eq(customShelves.userId, reader)))
  return requireFound(shelf)
}

/** Joins the slots that the reader chose on a tab, for a query with `user_books`. */
export const shelfPlacesJoin = (tab: string) => sql`
  left join shelf_places on shelf_places.user_id = user_books.user_id and shelf_places.tab = ${tab}
    and shelf_places.user_book_id = user_books.id`

/** The number of books on each shelf, by its key or id. `bookCondition` limits which books count. */
function shelfCounts(reader: Id, bookCondition = sql`true`): SQL {
  const builtInShelfCounts = sql`
    select shelf, count(user_books.id)::int as books
    from unnest(${sqlArray(tabs, 'text')}) as shelf
      left join user_books on user_books.user_id = ${reader} and ${tabOfBook} = shelf and ${bookCondition}
    group by shelf`
  const customShelfCounts = sql`
    select custom_shelves.id::text, (
      select count(*)::int from shelf_books join user_books on user_books.id = user_book_id
      where shelf_books.shelf_id = custom_shelves.id and ${bookCondition})
    from custom_shelves where custom_shelves.user_id = ${reader}`
  return sql`(select json_object_agg(shelf, books) from (${builtInShelfCounts} union all ${customShelfCounts}) shelves)`
}

export async function loadShelfCounts(db: Db, reader: Id, bookCondition?: SQL): Promise<ShelfTabBooks['counts']> {
  return requireFound(await queryJson<ShelfTabBooks['counts']>(db, shelfCounts(reader, bookCondition))).parse()
}

/** Loads all books of a tab at once, because the client filters and sorts them and divides them into cases. */
export async function loadTabBooks(db: Db, reader: Id, tab: string): Promise<JsonText<ShelfTabBooks>> {
  const condition = await tabCondition(db, reader, tab)
  const items = sql<UserBook[]>`(select coalesce(json_agg(record), '[]') from (
    select ${userBookRecord(shelfPlaces.place)} as record from ${userBooksWithJoins(reader)} ${shelfPlacesJoin(tab)}
    where ${condition} order by user_books.updated_at desc, user_books.id) books)`
  const response = jsonObject<ShelfTabBooks>({ items, counts: shelfCounts(reader) })
  return requireFound(await queryJson<ShelfTabBooks>(db, response))
}
