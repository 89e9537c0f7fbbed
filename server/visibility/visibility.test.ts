/*
 * Runs the visibility conditions as real queries against a test database and checks who gets rows
 * back. A fresh owner, friend and stranger are made before each test, and a guest is the fourth
 * viewer. The helpers turn a condition into four booleans in the fixed order owner, friend,
 * stranger, guest, which the expected lists rely on. Books get their level from the shelves they
 * stand on, so the tests change settings and shelves and then read the effect, instead of writing
 * a level themselves. The levels in TypeScript are also compared with the SQL functions, because
 * both sides must rank them alike.
 */
import { eq, sql } from 'drizzle-orm'
import { beforeEach, describe, expect, it } from 'vitest'
import { visibilities, type Visibility } from '@contract/keys'
import { isForEverybody, isForFriends, isForOthers, stricterOf } from '@contract/visibility'
import { sqlArray, rows } from '../db'
import { customShelves, readerSettings, reviews, shelfBooks, userBooks, users } from '../db/schema'
import { loadReviewAudience } from '../library/reviews'
import { averageRating } from '../records/bookRecords'
import { addBook, befriend, block, useServer, type TestReader } from '../testing'
import { seesBook, seesProgress, seesReview, seesShelf, visibleRating } from './index'

const server = useServer()
let owner: TestReader, friend: TestReader, stranger: TestReader

// Only the friend gets a tie to the owner. The stranger stays without one, so a difference between
// the two comes from the friendship.
beforeEach(async () => {
  owner = await server.reader('owner')
  friend = await server.reader('friend')
  stranger = await server.reader('stranger')
  await befriend(server.db, owner, friend)
})

/**
 * A function, because the readers don't exist until `beforeEach` has run. The null at the end is
 * the guest.
 */
const viewers = () => [owner.id, friend.id, stranger.id, null]

/** Whether the query returns a row to the owner, a friend, another reader and a guest, in this order. */
async function canViewersSee(query: (viewer: string | null) => ReturnType<typeof sql>): Promise<boolean[]> {
  // `Promise.all` keeps the order of the viewers, whichever query finishes first. Only the number
  // of rows counts, so the queries can select no columns at all.
  return Promise.all(viewers().map(async viewer => (await rows(server.db, query(viewer))).length > 0))
}

/**
 * Has no condition on the book, so a test that uses it must add a single one. With more, a visible
 * book would mask a hidden one.
 */
const canViewersSeeBooks = () => canViewersSee(viewer => sql`select from user_books where ${seesBook(viewer)}`)

interface Levels { bookcase: Visibility, read?: Visibility, customShelf?: Visibility, isPrivate?: boolean }

async function addFinishedBook({ bookcase, read, customShelf, isPrivate = false }: Levels) {
  const book = await addBook(server.db, owner, { private: isPrivate })
  // Null for `readLevel` means that the shelf has no level of its own and follows the bookcase. It
  // is written explicitly, so a case without `read` tests that fallback.
  await server.db.update(readerSettings).set({ shelvesVisibility: bookcase, readLevel: read ?? null })
    .where(eq(readerSettings.userId, owner.id))
  if (customShelf) {
    const [shelf] = await server.db.insert(customShelves).values({ userId: owner.id, name: 'Own', level: customShelf }).returning()
    if (shelf) await server.db.insert(shelfBooks).values({ shelfId: shelf.id, userBookId: book, place: 0 })
  }
  return book
}

it('the database knows all visibility levels and which of two is stricter', async () => {
  // Builds one object with a key per level. Under each key are the result of `is_for_others` and
  // the results of `strictest` for that level paired with every level, in the order of
  // `visibilities`.
  const [{ known }] = await rows<{ known: object }>(server.db, sql`
    select json_object_agg(level, json_build_object('forOthers', is_for_others(level), 'with', (
      select json_agg(strictest(array[level, other])) from unnest(${sqlArray(visibilities, 'text')}) as other))) as known
    from unnest(${sqlArray(visibilities, 'text')}) as level`) as [{ known: object }]
  expect(known).toEqual(Object.fromEntries(visibilities.map((level, index) => {
    // Expects `visibilities` to run from the loosest to the strictest level, so the later of two
    // wins. For the level at index 1 the list holds that level twice, followed by the levels after
    // it. Reordering the array without changing the SQL function would fail here.
    const stricterLevels = visibilities.map((other, otherIndex) => otherIndex > index ? other : level)
    return [level, { forOthers: isForOthers(level), with: stricterLevels }]
  })))
})

describe('books', () => {
  // The level of the read shelf replaces that of the bookcase, even if it is looser: 'private'
  // with read 'everyone' gives 'everyone'. A custom shelf can make the book stricter, and a
  // private book stays hidden whatever its shelves say.
  it.each<[Levels, boolean, boolean, boolean]>([
    [{ bookcase: 'everyone' }, true, true, true],
    [{ bookcase: 'friends' }, true, false, false],
    [{ bookcase: 'everyone', read: 'friends' }, true, false, false],
    [{ bookcase: 'friends', read: 'everyone' }, true, true, true],
    [{ bookcase: 'everyone', customShelf: 'friends' }, true, false, false],
    [{ bookcase: 'everyone', customShelf: 'private' }, false, false, false],
    [{ bookcase: 'private', read: 'everyone' }, true, true, true],
    [{ bookcase: 'everyone', read: 'everyone', customShelf: 'everyone', isPrivate: true }, false, false, false],
  ])('a book with the levels %o is visible to a friend: %s, another reader: %s, a guest: %s', async (levels, ...expected) => {
    await addFinishedBook(levels)
    // The owner sees the book in every case, so the table leaves that column out and it is added
    // here.
    expect(await canViewersSeeBooks()).toEqual([true, ...expected])
  })

  it('hides a book if its owner or the viewer has blocked the other, or if its owner’s account waits for erasure', async () => {
    await addFinishedBook({ bookcase: 'everyone' })
    // The two blocks go in opposite directions, and either one hides the book. The guest still
    // sees it, since a viewer without an id is in no block.
    await block(server.db, friend, owner)
    await block(server.db, owner, stranger)
    expect(await canViewersSeeBooks()).toEqual([true, false, false, true])
    await server.db.update(users).set({ erasureAt: new Date() }).where(eq(users.id, owner.id))
    // The account is the owner's own, so the first result is left out. For the others, the guest
    // included, the erasure hides the book.
    expect((await canViewersSeeBooks()).slice(1)).toEqual([false, false, false])
  })

  it('a book gets a new visibility level as soon as its shelves change', async () => {
    const book = await addFinishedBook({ bookcase: 'everyone', customShelf: 'private' })
    // Reads the first row without a condition, which works because the test adds one book.
    const level = async () => (await server.db.select({ level: userBooks.level }).from(userBooks))[0]?.level
    expect(await level()).toBe('private')
    await server.db.update(customShelves).set({ level: 'friends' })
    expect(await level()).toBe('friends')
    await server.db.delete(customShelves)
    expect(await level()).toBe('everyone')
    await server.db.update(readerSettings).set({ readingLevel: 'friends' })
    // The book moves from finished to paused and takes the level of the reading shelf, so paused
    // books count as part of that shelf.
    await server.db.update(userBooks).set({ status: 'paused' }).where(eq(userBooks.id, book))
    expect(await level()).toBe('friends')
    await server.db.update(userBooks).set({ private: true })
    expect(await level()).toBe('private')
  })
})

describe('reviews', () => {
  // The stricter of the two levels decides. In the first case a stranger reads the review although
  // the bookcase is only for friends: the book's own level matters here only if it is private, as
  // in the last case.
  it.each<[Visibility, Visibility, boolean, boolean, boolean]>([
    ['everyone', 'everyone', false, true, true],
    ['friends', 'everyone', false, true, false],
    ['everyone', 'friends', false, true, false],
    ['everyone', 'private', false, false, false],
    ['everyone', 'everyone', true, false, false],
  ])('a review with the level %s (%s for all reviews, private book: %s) is visible to a friend: %s, another reader: %s', async (reviewLevel, settingsLevel, isPrivate, ...expected) => {
    const book = await addFinishedBook({ bookcase: 'friends', isPrivate })
    await server.db.update(readerSettings).set({ reviewsVisibility: settingsLevel })
    await server.db.insert(reviews).values({ userBookId: book, text: '', spoiler: false, visibility: reviewLevel })
    // The owner comes first and sees each review. The guest comes last and sees none, not even one
    // for everyone.
    expect(await canViewersSee(viewer => sql`
      select from reviews join user_books on user_books.id = user_book_id join reader_settings using (user_id)
      where ${seesReview(viewer)}`)).toEqual([true, ...expected, false])
    // The app shows the same audience to the review's author.
    const { most } = await loadReviewAudience(server.db, owner.id, book)
    // `most` is the widest audience the review can get, so the stricter of it and the chosen level
    // must give the same answers as the query.
    const displayedLevel = stricterOf(reviewLevel, most)
    expect([isForFriends(displayedLevel), isForEverybody(displayedLevel)]).toEqual(expected)
  })

  // Both reviews end up private, because the owner's setting is stricter than their own level
  // 'friends'. Only the text differs: an empty one leaves the 4 visible, while 'Fine.' turns it
  // into null.
  it.each([
    ['without a text doesn’t hide', '', 4],
    ['with a text hides', 'Fine.', null],
  ])('an imported review %s the rating if the owner’s reviews are private', async (_, text, rating) => {
    const book = await addBook(server.db, owner, { rating: 4 })
    await server.db.update(readerSettings).set({ reviewsVisibility: 'private' }).where(eq(readerSettings.userId, owner.id))
    await server.db.insert(reviews).values({ userBookId: book, text, spoiler: false, visibility: 'friends', imported: true })
    const [row] = await rows(server.db, sql`
      select ${visibleRating(friend.id)} as rating, ${averageRating}::float as average from user_books join works on works.id = work_id`)
    // The average is over this one rating, so it must be the same 4, or null if the rating is
    // hidden. Otherwise the average would give away what the rating conceals.
    expect(row).toEqual({ rating, average: rating })
  })
})

it('shows progress by its own visibility level, and the number of books on a shelf by the level of the shelf', async () => {
  // The read shelf gets no level here and falls back to 'friends', while the TBR has its own
  // 'private'. Progress is for everyone, yet a guest still sees none of it.
  await server.db.update(readerSettings).set({ progressVisibility: 'everyone', shelvesVisibility: 'friends', tbrLevel: 'private' })
    .where(eq(readerSettings.userId, owner.id))
  // The other readers have settings, too, so without the owner's id their rows could make a result
  // true.
  const settings = (condition: (viewer: string | null) => ReturnType<typeof sql>) => canViewersSee(viewer => sql`
    select from reader_settings where user_id = ${owner.id} and ${condition(viewer)}`)
  expect(await settings(seesProgress)).toEqual([true, true, true, false])
  expect(await settings(viewer => seesShelf(viewer, 'read'))).toEqual([true, true, false, false])
  expect(await settings(viewer => seesShelf(viewer, 'tbr'))).toEqual([true, false, false, false])
})
