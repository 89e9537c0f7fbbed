import { sql, type SQL } from 'drizzle-orm'
import { initialOf } from '@contract/characters'
import type { Id, MemberCase, MemberItem, PublicCase, PublicItem, ShelfLevel } from '@contract/records'
import { isForEverybody } from '@contract/visibility'
import { firstRow, queryJson, sqlArray, rows, type Db, type JsonText } from '../db'
import { userBooks, works } from '../db/schema'
import { requireFound } from '../http/errors'
import { bookRecord, userBooksWithJoins, coverJoins, coverTint } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { personById } from '../records/personRecord'
import { relationTo } from '../social/people/friends'
import { seesPerson, shownToEverybody, visibleRating } from '../visibility'
import { shelvesWithVisibility } from './shelfVisibility'
import { tabOfBook } from './tabs'

// A bookcase as others see it. Everybody sees it alike: what is not for everyone is on no shelf and in no number.

const isPublic = shownToEverybody(userBooks.level)
const publicBooksOf = (owner: Id) => sql`user_books.user_id = ${owner} and ${isPublic}`

/** Also the owner looks at what others see. */
const stars = visibleRating(null)

/** Cover addresses of the public form count places in this order. A read book without a day goes by its addition. */
const newestFirst = sql`coalesce(user_books.finished_on,
  case when user_books.status <> 'read' then user_books.started_on end, user_books.added_on) desc, user_books.id`

/** The owner's own photo, else the cover of the work; for a query from `userBooksWithJoins(null, owner)`. */
const pictureId = sql<Id | null>`case when chosen.work_id is null then works.cover_id else chosen.picture_id end`
/** Tells pictures apart without giving away where they are kept. */
const coverVersion = sql<string | null>`left(md5(${pictureId}::text), 12)`

/** Whose bookcase a link opens; `not_found` also for who has a block with the owner. */
export async function requireShareLinkOwner(db: Db, token: string, viewer: Id | null): Promise<Id> {
  const link = requireFound(await firstRow<{ owner: Id }>(db, sql`
    select user_id as owner from share_links where token = ${token} and ${seesPerson(viewer, sql`user_id`)}`))
  return link.owner
}

/** All shelves, with only the books counted that everybody may see. */
export async function publicAndHiddenShelves(
  db: Db, owner: Id,
): Promise<{ shown: ShelfLevel[], hidden: ShelfLevel[] }> {
  const { builtin, custom } = await shelvesWithVisibility(db, owner, isPublic)
  const shelves = [...builtin, ...custom]
  return {
    shown: shelves.filter(({ effective }) => isForEverybody(effective)),
    hidden: shelves.filter(({ effective }) => !isForEverybody(effective)),
  }
}

async function shelvesWithBooks(db: Db, owner: Id): Promise<ShelfLevel[]> {
  return (await publicAndHiddenShelves(db, owner)).shown.filter(({ count }) => count > 0)
}

export async function countPublicBooks(db: Db, owner: Id): Promise<number> {
  const counted = await firstRow<{ books: number }>(db, sql`
    select count(*)::int as books from user_books where ${publicBooksOf(owner)}`)
  return counted?.books ?? 0
}

interface NamedShelf { id: Id, name: string }

/** The own shelves on which a book stands, by the names that the answer gives them. */
function shelvesOfBook(shelves: readonly NamedShelf[]): SQL<string[]> {
  return sql`(
    select coalesce(json_agg(name order by at), '[]')
    from unnest(${sqlArray(shelves.map(({ id }) => id), 'uuid')}, ${sqlArray(shelves.map(({ name }) => name), 'text')})
      with ordinality as shown (id, name, at)
    join shelf_books on shelf_books.shelf_id = shown.id and shelf_books.user_book_id = user_books.id)`
}

const common = (shelves: readonly NamedShelf[]) => ({
  tab: tabOfBook,
  finishedMonth: sql`left(user_books.finished_on::text, 7)`,
  addedMonth: sql`left(user_books.added_on::text, 7)`,
  coverColor: userBooks.coverColor,
  rating: stars,
  shelves: shelvesOfBook(shelves),
})

const listOf = (item: SQL, owner: Id, viewer: Id | null) => sql`(
  select coalesce(json_agg(item), '[]') from (
    select ${item} as item from ${userBooksWithJoins(viewer, owner)} where ${publicBooksOf(owner)} order by ${newestFirst}) items)`

const asJson = (value: unknown) => sql`${JSON.stringify(value)}::json`
const skinOf = (owner: Id) => sql`(select skin from reader_settings where reader_settings.user_id = ${owner})`

/** What a guest gets: no id but those of the works, and own shelves under names that fit no other call. */
export async function bookcaseForGuests(db: Db, owner: Id): Promise<JsonText<PublicCase>> {
  const shelves = await shelvesWithBooks(db, owner)
  const own = shelves.flatMap(({ id }) => id ?? []).map((id, index) => ({ id, name: `s${index + 1}` }))
  const firstName = await firstNameOf(db, owner)
  const item = jsonObject<PublicItem>({
    ...common(own),
    bookId: works.id,
    title: userBooks.title,
    author: works.byline,
    hasCover: sql`${pictureId} is not null`,
    coverVersion,
    coverTint,
  })
  return requireFound(await queryJson<PublicCase>(db, jsonObject<PublicCase>({
    skin: skinOf(owner),
    shelves: asJson(shelves.map(({ key, id, name, count }) =>
      ({ key, id: null, ref: own.find(shelf => shelf.id === id)?.name ?? null, name, count }))),
    books: listOf(item, owner, null),
    totals: asJson({ books: await countPublicBooks(db, owner), shelves: shelves.length }),
    highlights: highlights(owner),
    initial: asJson(initialOf(firstName)),
    firstName: asJson(firstName),
  })))
}

/**
 * The places of the best finished books; of equal ones the last read, and those without a day behind them. A book that
 * was read more than once shows by its best reading.
 */
const highlights = (owner: Id) => sql`(
  with books as (
    select row_number() over (order by ${newestFirst}) - 1 as place, work_id, status, ${stars} as rating,
      finished_on is null as undated
    from user_books where ${publicBooksOf(owner)}
  ), best as (
    select distinct on (work_id) place, rating, undated from books where status = 'read' and rating >= 4
    order by work_id, rating desc, undated, place
  )
  select coalesce(json_agg(place order by rating desc, undated, place), '[]')
  from (select place, rating, undated from best order by rating desc, undated, place limit 4) shown)`

/** The same bookcase for a signed-in reader, with books that open. */
export async function bookcaseForReaders(db: Db, owner: Id, viewer: Id): Promise<JsonText<MemberCase>> {
  const shelves = await shelvesWithBooks(db, owner)
  const own = shelves.flatMap(({ id }) => id ?? []).map(id => ({ id, name: id }))
  return requireFound(await queryJson<MemberCase>(db, jsonObject<MemberCase>({
    skin: skinOf(owner),
    shelves: asJson(shelves.map(({ key, id, name, count }) => ({ key, id, name, count }))),
    books: listOf(jsonObject<MemberItem>({ ...common(own), book: bookRecord }), owner, viewer),
    totals: sql`(
      select json_build_object('books', count(*), 'shelves', ${shelves.length}::int,
        'pages', coalesce(sum(user_books.total_pages) filter (where user_books.status = 'read'), 0))
      from user_books where ${publicBooksOf(owner)})`,
    owner: personById(sql`${owner}`),
    relation: sql`${relationTo(viewer, sql`${owner}::uuid`)}`,
  })))
}

export async function firstNameOf(db: Db, owner: Id): Promise<string> {
  const user = requireFound(await firstRow<{ name: string }>(db, sql`
    select users.display_name as name from users where users.id = ${owner}`))
  return user.name.split(' ')[0] ?? ''
}

interface Cover { picture: Id | null, version: string | null }

const underWay = new Map<Id, Promise<Cover[]>>()

/** The covers of a public bookcase by their places. Dozens are asked for at once, and one look serves them all. */
function publicCovers(db: Db, owner: Id): Promise<Cover[]> {
  const covers = underWay.get(owner) ?? rows<Cover>(db, sql`
    select ${pictureId} as picture, ${coverVersion} as version
    from user_books join works on works.id = user_books.work_id ${coverJoins(null, owner)}
    where ${publicBooksOf(owner)} order by ${newestFirst}`).finally(() => underWay.delete(owner))
  underWay.set(owner, covers)
  return covers
}

/** The picture of a book in a public bookcase: by its version wherever the book stands now, else by its place. */
export async function publicCoverId(db: Db, owner: Id, index: number, version: string | undefined): Promise<Id> {
  const covers = await publicCovers(db, owner)
  return requireFound((version ? covers.find(cover => cover.version === version) : covers[index])?.picture)
}
