import { sql, type SQL } from 'drizzle-orm'
import { initialOf } from '@contract/characters'
import type { Id, MemberCase, MemberItem, PublicCase, PublicItem, ShelfLevel } from '@contract/records'
import { isForEverybody } from '@contract/visibility'
import { firstRow, queryJson, sqlArray, rows, type Db, type JsonText } from '../db'
import { userBooks, works } from '../db/schema'
import { requireFound } from '../http/errors'
import { bookRecord, userBooksWithJoins, coverJoins, coverTint } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { personRecordById } from '../records/personRecord'
import { relationTo } from '../social/people/friends'
import { seesPerson, shownToEverybody, visibleRating } from '../visibility'
import { loadShelvesWithVisibility } from './shelfVisibility'
import { tabOfBook } from './tabs'

// Shared bookcases look the same to friends, guests and the owner: they and their totals include only public books.

const isPublic = shownToEverybody(userBooks.level)
const publicBooksOf = (owner: Id) => sql`user_books.user_id = ${owner} and ${isPublic}`

/** Hides the ratings of private reviews, even from their owner, who sees the bookcase as guests do. */
const publicRating = visibleRating(null)

/** Guests request covers by their index in this order. Read books without a finish date are sorted by `added_on`. */
const newestFirst = sql`coalesce(
  user_books.finished_on,
  case when user_books.status <> 'read' then user_books.started_on end,
  user_books.added_on) desc, user_books.id`

/** The owner's cover photo, or else the cover of the work, for a query with `coverJoins(null, owner)`. */
const coverPictureId = sql<Id | null>`case when chosen.work_id is null then works.cover_id else chosen.picture_id end`
/** Identifies a picture without revealing its id. */
const coverVersion = sql<string | null>`left(md5(${coverPictureId}::text), 12)`

/** Returns the owner of a share link. It throws `not_found` if a block separates the owner and the viewer. */
export async function requireShareLinkOwner(db: Db, token: string, viewer: Id | null): Promise<Id> {
  const link = requireFound(await firstRow<{ owner: Id }>(db, sql`
    select user_id as owner from share_links where token = ${token} and ${seesPerson(viewer, sql`user_id`)}`))
  return link.owner
}

/** Splits all shelves into public and hidden ones. Their counts include only public books. */
export async function loadPublicAndHiddenShelves(
  db: Db, owner: Id,
): Promise<{ publicShelves: ShelfLevel[], hiddenShelves: ShelfLevel[] }> {
  const { builtin, custom } = await loadShelvesWithVisibility(db, owner, { countOnly: isPublic })
  const shelves = [...builtin, ...custom]
  const isPublicShelf = ({ effective }: ShelfLevel) => isForEverybody(effective)
  return { publicShelves: shelves.filter(isPublicShelf), hiddenShelves: shelves.filter(shelf => !isPublicShelf(shelf)) }
}

async function loadPublicShelvesWithBooks(db: Db, owner: Id): Promise<ShelfLevel[]> {
  const { publicShelves } = await loadPublicAndHiddenShelves(db, owner)
  return publicShelves.filter(({ count }) => count > 0)
}

export async function countPublicBooks(db: Db, owner: Id): Promise<number> {
  const counted = await firstRow<{ books: number }>(db, sql`
    select count(*)::int as books from user_books where ${publicBooksOf(owner)}`)
  return counted?.books ?? 0
}

type RefByShelfId = ReadonlyMap<Id, string>

function shelfRefsOfBook(refByShelfId: RefByShelfId): SQL<string[]> {
  const ids = sqlArray([...refByShelfId.keys()], 'uuid')
  const refs = sqlArray([...refByShelfId.values()], 'text')
  return sql`(
    select coalesce(json_agg(ref order by index), '[]')
    from unnest(${ids}, ${refs}) with ordinality as shelves (id, ref, index)
    join shelf_books on shelf_books.shelf_id = shelves.id and shelf_books.user_book_id = user_books.id)`
}

const commonBookFields = (refByShelfId: RefByShelfId) => ({
  tab: tabOfBook,
  finishedMonth: sql`left(user_books.finished_on::text, 7)`,
  addedMonth: sql`left(user_books.added_on::text, 7)`,
  coverColor: userBooks.coverColor,
  rating: publicRating,
  shelves: shelfRefsOfBook(refByShelfId),
})

const publicBookList = (record: SQL, owner: Id, viewer: Id | null) => sql`(
  select coalesce(json_agg(record), '[]') from (
    select ${record} as record from ${userBooksWithJoins(viewer, owner)}
    where ${publicBooksOf(owner)} order by ${newestFirst}) records)`

const asJson = (value: unknown) => sql`${JSON.stringify(value)}::json`
const skinOf = (owner: Id) => sql`(select skin from reader_settings where reader_settings.user_id = ${owner})`

/** Loads the bookcase for guests, who get no ids except those of works. Custom shelves are numbered instead. */
export async function loadBookcaseForGuests(db: Db, owner: Id): Promise<JsonText<PublicCase>> {
  const shelves = await loadPublicShelvesWithBooks(db, owner)
  const customShelfIds = shelves.flatMap(({ id }) => id ?? [])
  const anonymousRefByShelfId = new Map(customShelfIds.map((id, index) => [id, `s${index + 1}`]))
  const firstName = await loadFirstName(db, owner)
  const shelfItems = shelves.map(({ key, id, name, count }) =>
    ({ key, id: null, ref: anonymousRefByShelfId.get(id ?? '') ?? null, name, count }))
  const bookItem = jsonObject<PublicItem>({
    ...commonBookFields(anonymousRefByShelfId),
    bookId: works.id,
    title: userBooks.title,
    author: works.byline,
    hasCover: sql`${coverPictureId} is not null`,
    coverVersion,
    coverTint,
  })
  return requireFound(await queryJson<PublicCase>(db, jsonObject<PublicCase>({
    skin: skinOf(owner),
    shelves: asJson(shelfItems),
    books: publicBookList(bookItem, owner, null),
    totals: asJson({ books: await countPublicBooks(db, owner), shelves: shelves.length }),
    highlights: highlightIndexes(owner),
    initial: asJson(initialOf(firstName)),
    firstName: asJson(firstName),
  })))
}

/**
 * Indexes of the four best-rated finished books with four or more stars. Of equally rated ones, the latest come first
 * and undated ones last. A reread book is represented by its best-rated reading.
 */
const highlightIndexes = (owner: Id) => sql`(
  with books as (
    select row_number() over (order by ${newestFirst}) - 1 as index, work_id, status, ${publicRating} as rating,
      finished_on is null as undated
    from user_books where ${publicBooksOf(owner)}
  ), best_reading_of_each_work as (
    select distinct on (work_id) index, rating, undated from books where status = 'read' and rating >= 4
    order by work_id, rating desc, undated, index
  ), best_four as (
    select * from best_reading_of_each_work order by rating desc, undated, index limit 4
  )
  select coalesce(json_agg(index order by rating desc, undated, index), '[]') from best_four)`

/** Loads the same bookcase for signed-in readers, who can open its books. */
export async function loadBookcaseForReaders(db: Db, owner: Id, viewer: Id): Promise<JsonText<MemberCase>> {
  const shelves = await loadPublicShelvesWithBooks(db, owner)
  const customShelfIds = shelves.flatMap(({ id }) => id ?? [])
  const idAsRef = new Map(customShelfIds.map(id => [id, id]))
  const bookItem = jsonObject<MemberItem>({ ...commonBookFields(idAsRef), book: bookRecord })
  return requireFound(await queryJson<MemberCase>(db, jsonObject<MemberCase>({
    skin: skinOf(owner),
    shelves: asJson(shelves.map(({ key, id, name, count }) => ({ key, id, name, count }))),
    books: publicBookList(bookItem, owner, viewer),
    totals: sql`(
      select json_build_object('books', count(*), 'shelves', ${shelves.length}::int,
        'pages', coalesce(sum(user_books.total_pages) filter (where user_books.status = 'read'), 0))
      from user_books where ${publicBooksOf(owner)})`,
    owner: personRecordById(sql`${owner}`),
    relation: sql`${relationTo(viewer, sql`${owner}::uuid`)}`,
  })))
}

export async function loadFirstName(db: Db, owner: Id): Promise<string> {
  const user = requireFound(await firstRow<{ name: string }>(db, sql`
    select users.display_name as name from users where users.id = ${owner}`))
  return user.name.split(' ')[0] ?? ''
}

interface Cover { picture: Id | null, version: string | null }

const pendingCovers = new Map<Id, Promise<Cover[]>>()

/** Loads all covers of a public bookcase. Browsers request dozens at once, so simultaneous requests share a query. */
function loadPublicCovers(db: Db, owner: Id): Promise<Cover[]> {
  const pendingQuery = pendingCovers.get(owner)
  if (pendingQuery) return pendingQuery
  const newQuery = rows<Cover>(db, sql`
    select ${coverPictureId} as picture, ${coverVersion} as version
    from user_books join works on works.id = user_books.work_id ${coverJoins(null, owner)}
    where ${publicBooksOf(owner)} order by ${newestFirst}`).finally(() => pendingCovers.delete(owner))
  pendingCovers.set(owner, newQuery)
  return newQuery
}

/** Finds a cover by its version, since the book may have moved. Without a version, finds it by its index. */
export async function requirePublicCoverId(db: Db, owner: Id, index: number, version: string | undefined): Promise<Id> {
  const covers = await loadPublicCovers(db, owner)
  const cover = version ? covers.find(each => each.version === version) : covers[index]
  return requireFound(cover?.picture)
}
