/*
 * Tests book pages, manual entry, covers and author pages through the HTTP API, with works, covers
 * and imported data put in the database directly. Several tests use two readers, ada and bob, to
 * separate what belongs to a shared work from what belongs to one reader's copy of it. Manual
 * entries start from one valid request, of which a test overrides the fields it is about.
 */
import { eq } from 'drizzle-orm'
import sharp from 'sharp'
import { beforeEach, expect, it } from 'vitest'
import type {
  Author, AuthorRef, BookCover, BookDetail, CoverChoice, DiscoverWhy, HomeData, SearchResponse, UserBook,
} from '@contract/records'
import { editions, reviews, works } from '../db/schema'
import { decodePicture } from '../pictures/decode'
import { preparePicture, storePicture } from '../pictures/store'
import { addBook, addWork, setClock, useServer, type TestReader } from '../testing'
import { compareWithCatalogue } from './recognise'

const server = useServer()
const localDate = '2025-03-10'
let ada: TestReader
let bob: TestReader

beforeEach(async () => {
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
  bob = await server.reader('bob')
})

const jpeg = (background: string) =>
  sharp({ create: { width: 200, height: 300, channels: 3, background } }).jpeg().toBuffer()

/**
 * Takes the picture through decoding and preparing before it is stored, and returns its id for use
 * as `coverId`.
 */
async function addCover(background: string) {
  const picture = await decodePicture(await jpeg(background))
  if (!picture) throw new Error('No picture.')
  return storePicture(server.db, await preparePicture(picture, 'cover'))
}

const review = { rating: 4, text: 'Fine.', spoiler: false, drivenBy: null, visibility: 'everyone' }

it('shows what readers think of a book, without private reviews and their ratings', async () => {
  const workId = await addWork(server.db, 'Harbour')
  // Spread over `review`, these give three public reviews and a private one. Three public reviews
  // name tense and one names sad, which sets their order; slow leads fast by 2 to 1. The private
  // review would add funny, illness and a rating of 1, and none of these may show. The last has
  // neither text nor rating and isn't in `reviewsCount`.
  const opinions = [
    { moods: ['sad', 'tense'], pace: 'slow', warnings: [{ topic: 'war', strength: 'light' }] },
    { moods: ['tense'], pace: 'fast', warnings: [] },
    { moods: ['funny'], pace: 'fast', warnings: [{ topic: 'illness', strength: 'heavy' }], visibility: 'private', rating: 1 },
    { moods: ['tense'], pace: 'slow', warnings: [], text: '', rating: null },
  ]
  for (const [index, opinion] of opinions.entries()) {
    const reader = await server.reader(`reader${index}`)
    // A flag consists of two code points, so the initial must be a whole visible character.
    if (index === 0) await reader.patch('/me', { displayName: '🇩🇪 Jo' })
    const book = await addBook(server.db, reader, { workId })
    await reader.put(`/library/${book}/review`, { ...review, ...opinion })
  }
  const detail = await ada.get<BookDetail>(`/books/${workId}`)
  expect(detail).toMatchObject({
    myBook: null, moods: ['tense', 'sad'], pace: 'slow', commonWarnings: ['war'], warningsCount: 1, reviewsCount: 2,
    averageRating: 4,
  })
  expect(detail.latestReviews.map(({ initial, displayName, text }) => [initial, displayName, text]))
    .toEqual(expect.arrayContaining([['🇩🇪', '🇩🇪 Jo', 'Fine.'], ['R', 'Reader1', 'Fine.']]))

  const writer = await server.reader('writer')
  // A rating without a review counts too: (4 + 4 + 1) / 3 is 3. Adding a private review takes the
  // 1 out again, which leaves 4.
  const book = await addBook(server.db, writer, { workId, rating: 1 })
  const average = async () => (await ada.get<BookDetail>(`/books/${workId}`)).averageRating
  expect(await average()).toBe(3)
  await writer.put(`/library/${book}/review`, { ...review, ...opinions[1], rating: 1, visibility: 'private' })
  expect(await average(), 'a private review hides its rating').toBe(4)
  await writer.put(`/library/${book}/review`, { ...review, ...opinions[1], rating: 1 })
  expect(await average()).toBe(3)
  // This setting covers the writer's reviews as a whole, so it hides the rating although the
  // review itself is still for everyone.
  await writer.patch('/me/privacy', { reviewsVisibility: 'private' })
  expect(await average()).toBe(4)

  await ada.patch('/me/warning-prefs', { display: 'never' })
  expect(await ada.get(`/books/${workId}`)).toMatchObject({ commonWarnings: [], warningsCount: 0 })

  // Collects the marks from search, book page and recommendation, which must agree. Illness was
  // named in the private review alone, so only war comes back. The marks don't depend on
  // `display`, which is still `never`.
  const avoidedTopics = async () => {
    const { results } = await ada.get<SearchResponse>('/books/search?q=harbour')
    const detailPage = await ada.get<BookDetail>(`/books/${workId}`)
    const recommendation = await ada.get<DiscoverWhy>(`/discover/why/${workId}`)
    return [results[0], detailPage, recommendation.book].map(book => book?.avoid)
  }
  expect(await avoidedTopics()).toEqual([undefined, undefined, undefined])
  await ada.patch('/me/warning-prefs', { avoidTopics: ['illness', 'war'] })
  expect(await avoidedTopics()).toEqual([['war'], ['war'], ['war']])
  await ada.patch('/me/warning-prefs', { warnOnAdd: false, markInSearch: false })
  expect(await avoidedTopics()).toEqual([undefined, undefined, undefined])
})

it('counts the moods of an imported review without text, but lists the review only after the reader has posted it', async () => {
  const userBookId = await addBook(server.db, bob, { rating: 4 })
  // The moods of this imported review count, but bob isn't shown as having reviewed the book.
  // Posting through the API makes the review count and appear, even with an empty text.
  await server.db.insert(reviews)
    .values({ userBookId, text: '', spoiler: false, moods: ['sad'], visibility: 'friends', imported: true })
  const { book, hasReview } = await bob.get<UserBook>(`/library/${userBookId}`)
  expect(hasReview).toBe(false)
  const path = `/books/${book.id}`
  expect(await bob.get(path)).toMatchObject({ moods: ['sad'], reviewsCount: 0, latestReviews: [] })
  await bob.put(`/library/${userBookId}/review`, { ...review, text: '', moods: [], pace: null, warnings: [] })
  expect(await bob.get(path)).toMatchObject({ reviewsCount: 1, latestReviews: [{ rating: 4 }] })
})

/**
 * The title has spaces to trim, and the ISBN has ten digits; the book gets its 13-digit form,
 * 9780306406157.
 */
const manual = {
  title: ' Harbour ', author: 'Mara Linden', pages: 300, year: 2019, isbn: '0306406152', format: 'ebook', status: 'read',
  cover: null, localDate,
}

it('adds a book that a reader enters by hand, but only once', async () => {
  const cover = (await jpeg('#B4213A')).toString('base64')
  const adasBook = await ada.post<UserBook>('/books/manual', { ...manual, cover })
  expect(adasBook).toMatchObject({
    status: 'read', format: 'ebook', finishedOn: localDate, progressPage: 300,
    book: { title: 'Harbour', authors: [{ name: 'Mara Linden' }], firstPublished: 2019, isbn: '9780306406157' },
  })
  expect(adasBook.book.coverUrl).toMatch(/^\/api\/cover-photos\//)

  // This is the same ISBN in its longer form, so ada's second entry is refused.
  expect(await ada.errorCode('POST', '/books/manual', { ...manual, isbn: '9780306406157' })).toBe('already_in_library')
  // Bob's entry joins the existing work, since case doesn't matter in the title. His 320 pages
  // stay with his copy and the work keeps 300. He doesn't get the photo that ada added.
  const bobsBook = await bob.post<UserBook>('/books/manual', { ...manual, title: 'HARBOUR', pages: 320 })
  expect(bobsBook).toMatchObject({ pageCount: 320, book: { id: adasBook.book.id, title: 'Harbour', pages: 300, coverUrl: null } })
  // A different title makes a new work even with the same ISBN, and the number stays with the work
  // that had it.
  const sameIsbn = await bob.post<UserBook>('/books/manual', { ...manual, title: 'With the same number' })
  expect(sameIsbn.book).toMatchObject({ title: 'With the same number', isbn: null })
})

it.each([
  ['JK Linden', 'Linden, J.K.', true],
  ['Linden, J. K.', 'JK Linden', true],
  ['Mara Linden', 'Linden, Mara', true],
  ['Mara Linden', 'Jo Linden', false],
])('decides whether “%s” and “%s” are the same author: %s', async (one, other, isSame) => {
  const first = await ada.post<UserBook>('/books/manual', { ...manual, author: one })
  // The other title and ISBN give a second work, so the comparison is about the author alone.
  const second = await ada.post<UserBook>('/books/manual', { ...manual, author: other, title: 'Tide', isbn: '9783161484100' })
  expect(first.book.authors[0]?.id === second.book.authors[0]?.id).toBe(isSame)
})

it.each([
  ['Mara Linden', 'M. Linden', true],
  ['Linden, J. K.', 'JK Linden', true],
  ['Mara Linden', 'Linden', true],
  ['Mara Linden', 'Jo Linden', false],
])('decides whether books by “%s” and “%s” with the same title and year are the same work: %s', async (one, other, isSame) => {
  const first = await ada.post<UserBook>('/books/manual', { ...manual, author: one })
  // Bob adds the second book, because ada would get `already_in_library` for the same work. The
  // other ISBN leaves title, year and author to decide.
  const second = await bob.post<UserBook>('/books/manual', { ...manual, author: other, isbn: '9783161484100' })
  expect(first.book.id === second.book.id).toBe(isSame)
})

it.each([
  ['🦄', ['🦄']],
  ['❤️ 🐝', ['❤️ 🐝']],
  ['村上春樹', ['村上春樹']],
  ['ปราบดา หยุ่น', ['ปราบดา หยุ่น']],
  ['– ?', []],
])('accepts the author %s if the name has letters or emoji', async (author, names) => {
  const userBook = await ada.post<UserBook>('/books/manual', { ...manual, author })
  expect(userBook.book.authors.map(({ name }) => name)).toEqual(names)
  const sameBook = { ...manual, author, isbn: '9783161484100' }
  // The ISBN differs, so this refusal rests on the title and the author. A name of punctuation
  // alone gives a book without authors, for which no repeat is tried.
  if (names.length) expect(await ada.errorCode('POST', '/books/manual', sameBook)).toBe('already_in_library')
})

// The first row has a wrong check digit: the valid number in `manual` ends in 2.
it.each([
  [{ isbn: '0306406153' }, 'invalid_isbn'],
  [{ isbn: null }, 'invalid_isbn'],
  [{ cover: 'AAAA' }, 'invalid_cover'],
  [{ title: ' ' }, 'invalid_body'],
  [{ pages: 0 }, 'invalid_body'],
  [{ year: 2101 }, 'invalid_body'],
  [{ status: 'dnf' }, 'invalid_body'],
])('rejects a book entered by hand with %o', async (invalidFields, code) => {
  expect(await ada.errorCode('POST', '/books/manual', { ...manual, ...invalidFields })).toBe(code)
  // A refused request may leave no book behind in the catalogue.
  expect((await ada.get<SearchResponse>('/books/search?q=harbour')).results).toEqual([])
})

it('compares a book with works of the same author and year only if one title contains the other', async () => {
  // The Harbours must not match, because the title has to occur as a whole word. Another Year,
  // added below, contains the word but is from 2002.
  for (const title of ['Harbour: A Tale', 'Tales (Quiet Harbour)', 'The Harbours', 'Tide', 'Ebb']) {
    await addWork(server.db, title, { firstPublished: 2001 })
  }
  await addWork(server.db, 'Harbour: Another Year', { firstPublished: 2002 })
  const facts = { title: 'Harbour', authors: [{ name: 'Mara Linden' }], firstPublished: 2001 }
  const { books: [book], works } = await compareWithCatalogue(server.db, [facts], { allowPartialTitles: true })
  expect(book && works.findBySameAuthorAndYear(book).map(work => work.writtenTitle).sort())
    .toEqual(['Harbour: A Tale', 'Tales (Quiet Harbour)'])
})

it('shows each reader the cover that they have chosen', async () => {
  const workId = await addWork(server.db, 'Harbour', { coverId: await addCover('#3B5BA5') })
  const [edition] = await server.db.insert(editions)
    .values({ workId, publisher: 'Quay', language: 'nl', year: 2001, coverId: await addCover('#4E7A3A') }).returning()
  const choose = (choice: object) => ada.put<BookCover>(`/books/${workId}/cover-choice`, choice)
  const initialChoice = await ada.get<CoverChoice>(`/books/${workId}/covers`)
  expect(initialChoice).toMatchObject({
    choice: 'work', editionId: null, photoUrl: null, reported: false,
    editions: [{ id: edition?.id, publisher: 'Quay', language: 'nl', year: 2001 }],
  })

  expect(await choose({ choice: 'plain' })).toEqual({ id: workId, coverUrl: null, coverTint: null })
  expect((await choose({ choice: 'edition', editionId: edition?.id })).coverUrl).toBe(initialChoice.editions[0]?.coverUrl)
  // A photo can be chosen only after one has been uploaded.
  expect(await ada.errorCode('PUT', `/books/${workId}/cover-choice`, { choice: 'photo' })).toBe('not_found')

  const image = async (colour: string) => ({ image: (await jpeg(colour)).toString('base64') })
  const first = await ada.put<BookCover>(`/books/${workId}/cover-photo`, await image('#FFFFFF'))
  const second = await ada.put<BookCover>(`/books/${workId}/cover-photo`, await image('#000000'))
  // The guest client takes paths without `/api`, with which cover addresses begin.
  const statusOf = async ({ coverUrl }: BookCover) =>
    (await server.guest.send('GET', coverUrl?.replace('/api', '') ?? '')).status
  // The second photo replaces the first, whose address stops working.
  expect([await statusOf(first), await statusOf(second)]).toEqual([404, 200])

  // The photo stays available after another choice. Other readers still see the work's cover.
  expect((await choose({ choice: 'work' })).coverUrl).toBe(initialChoice.workCoverUrl)
  expect((await choose({ choice: 'photo' })).coverUrl).toBe(second.coverUrl)
  expect((await bob.get<BookDetail>(`/books/${workId}`)).coverUrl).toBe(initialChoice.workCoverUrl)
})

it('awards the badge of a colour challenge when a new cover completes it', async () => {
  await ada.post('/challenges', { kind: 'color', year: 2025, today: localDate, config: {} })
  // These nine colours leave black as the one still missing. Night has no cover yet and adds no
  // colour, so there is no badge. The black photo then completes the challenge, and the badge must
  // come with the upload, as no reading changes.
  const colours = ['#FFFFFF', '#CC0000', '#FFC0CB', '#FF7F00', '#FFD700', '#2E8B57', '#1E50C8', '#7B2CBF', '#5A3A1A']
  for (const coverColor of colours) await addBook(server.db, ada, { coverColor, finishedOn: '2025-03-01' })
  const workId = await addWork(server.db, 'Night')
  await addBook(server.db, ada, { workId, finishedOn: '2025-03-02' })
  const newBadges = async () => (await ada.get<HomeData>(`/home?date=${localDate}`)).badges.new.map(({ key }) => key)
  expect(await newBadges()).toEqual([])
  await ada.put(`/books/${workId}/cover-photo`, { image: (await jpeg('#000000')).toString('base64') })
  expect(await newBadges()).toEqual(['color_done'])
})

it('hides a reported cover from the reader who reported it', async () => {
  const workId = await addWork(server.db, 'Harbour')
  const report = { reason: 'wrong_book', note: ' ', plain: true }
  // Without a cover there is nothing to report.
  expect(await ada.errorCode('POST', `/books/${workId}/cover-report`, report)).toBe('not_found')

  await server.db.update(works).set({ coverId: await addCover('#3B5BA5') }).where(eq(works.id, workId))
  // With `plain` set, the report takes the cover away for ada alone. Bob, who reports it with
  // `plain` false, still gets it.
  expect(await ada.post(`/books/${workId}/cover-report`, report)).toMatchObject({ coverUrl: null })
  expect(await ada.get(`/books/${workId}/covers`)).toMatchObject({ reported: true, workCoverUrl: null })
  expect(await ada.errorCode('POST', `/books/${workId}/cover-report`, report)).toBe('already_reported')
  expect((await bob.post<BookCover>(`/books/${workId}/cover-report`, { ...report, plain: false })).coverUrl).not.toBeNull()
})

it('shows an author’s books with the reader’s own progress and ratings', async () => {
  const [first, second] = [await addWork(server.db, 'Old', { firstPublished: 1990 }), await addWork(server.db, 'New', { firstPublished: 2020 })]
  await addWork(server.db, 'Newest', { firstPublished: 2024 })
  await addBook(server.db, ada, { workId: first, status: 'read', rating: 4.5 })
  await addBook(server.db, ada, { workId: second, status: 'reading', percent: 40, rating: 3 })
  // Page 120 gives no percentage while the page count is unknown, so `myPercent` is null below.
  await addBook(server.db, ada, { title: 'No page count', status: 'reading', progressPage: 120 })
  // Gives Old a second reader, which puts it first although it is the oldest. Newest has no
  // readers and comes last.
  await addBook(server.db, bob, { workId: first })
  const { authors } = await ada.get<{ authors: AuthorRef[] }>(`/books/${first}`)
  const path = `/authors/${authors[0]?.id}`

  const author = await ada.get<Author>(path)
  // The average of 4.5 and 3 is 3.75, rounded to 3.8. Of the four works ada has three in her
  // library and has finished one, which leaves 3 to go.
  expect(author).toMatchObject({
    name: 'Mara Linden', booksCount: 4, inLibrary: 3, myAverage: 3.8, toGo: 3, following: false, notify: false,
  })
  expect(author.books.map(book => [book.title, book.myStatus, book.myRating, book.myPercent])).toEqual([
    ['Old', 'read', 4.5, 0], ['New', 'reading', 3, 40], ['No page count', 'reading', null, null], ['Newest', null, null, null],
  ])

  const follow = (following: boolean, notify: boolean) => ada.put(`${path}/follow`, { following, notify })
  // Notifications imply following, so the answer says `following: true` although the request said
  // false.
  expect(await follow(false, true)).toEqual({ following: true, notify: true })
  expect(await follow(true, false)).toEqual({ following: true, notify: false })
  expect(await follow(false, false)).toEqual({ following: false, notify: false })
  expect(await ada.get(path)).toMatchObject({ following: false, notify: false })
})
