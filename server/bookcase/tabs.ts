import { and, eq, sql, type SQL } from 'drizzle-orm'
import { tabs, type Tab } from '@contract/keys'
import type { Id, ShelfTabBooks, UserBook } from '@contract/records'
import { id } from '@contract/requests/shared'
import { queryJson, sqlArray, type Db, type JsonText } from '../db'
import { customShelves, shelfPlaces } from '../db/schema'
import { requireFound } from '../http/errors'
import { userBooksWithJoins, userBookRecord } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'

const isBuiltIn = (tab: string): tab is Tab => tabs.some(key => key === tab)

/** The built-in shelf on which a book stands, for a query with `user_books`. */
export const tabOfBook = sql<Tab>`case user_books.status when 'paused' then 'reading' else user_books.status end`

/** The condition for the reader's books on a tab; `not_found` when there is no such shelf. */
export async function tabCondition(db: Db, reader: Id, tab: string): Promise<SQL> {
  if (isBuiltIn(tab)) return sql`user_books.user_id = ${reader} and ${tabOfBook} = ${tab}`
  await requireCustomShelf(db, reader, tab)
  return sql`user_books.user_id = ${reader} and user_books.id in (
    select user_book_id from shelf_books where shelf_books.shelf_id = ${tab})`
}

export async function requireCustomShelf(db: Db, reader: Id, shelfId: string) {
  const [shelf] = id.safeParse(shelfId).success
    ? await db.select().from(customShelves).where(and(eq(customShelves.id, shelfId), eq(customShelves.userId, reader)))
    : []
  return requireFound(shelf)
}

/** What the reader arranged by hand on a tab, to follow `user_books` in `from`. */
export const shelfPlacesJoin = (tab: string) => sql`
  left join shelf_places on shelf_places.user_id = user_books.user_id and shelf_places.tab = ${tab}
    and shelf_places.user_book_id = user_books.id`

/** How many books stand on every shelf, by its key or id; `which` may leave some out. */
const shelfCounts = (reader: Id, bookCondition = sql`true`) => sql`(select json_object_agg(shelf, books) from (
  select shelf, count(user_books.id)::int as books
  from unnest(${sqlArray(tabs, 'text')}) as shelf
    left join user_books on user_books.user_id = ${reader} and ${tabOfBook} = shelf and ${bookCondition}
  group by shelf
  union all
  select custom_shelves.id::text, (
    select count(*)::int from shelf_books join user_books on user_books.id = user_book_id
    where shelf_books.shelf_id = custom_shelves.id and ${bookCondition})
  from custom_shelves where custom_shelves.user_id = ${reader}) shelves)`

export async function loadShelfCounts(db: Db, reader: Id, bookCondition?: SQL): Promise<ShelfTabBooks['counts']> {
  return requireFound(await queryJson<ShelfTabBooks['counts']>(db, shelfCounts(reader, bookCondition))).parse()
}

/** A whole tab in one answer: the client filters, sorts and cuts it into cases. */
export async function loadTabBooks(db: Db, reader: Id, tab: string): Promise<JsonText<ShelfTabBooks>> {
  const condition = await tabCondition(db, reader, tab)
  const items = sql<UserBook[]>`(select coalesce(json_agg(record), '[]') from (
    select ${userBookRecord(shelfPlaces.place)} as record from ${userBooksWithJoins(reader)} ${shelfPlacesJoin(tab)}
    where ${condition} order by user_books.updated_at desc, user_books.id) books)`
  const response = jsonObject<ShelfTabBooks>({ items, counts: shelfCounts(reader) })
  return requireFound(await queryJson<ShelfTabBooks>(db, response))
}
