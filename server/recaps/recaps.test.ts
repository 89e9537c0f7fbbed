/*
 * Tests the top 5 of a year, the statistics, the year in review and the recap through the server's
 * routes. Before each test the clock is set to the evening of 3 March 2025 and the reader `ada` is
 * created, so the dates in the tests are chosen around that day. Most books are put straight into
 * the database, while progress and corrected dates go through the API, because the tests depend on
 * what the server does in response to them.
 */
import { beforeEach, expect, test } from 'vitest'
import type { MonthStats, RecapDay, Top5List, YearReview } from '@contract/records'
import { badgeLevels } from '../db/schema'
import { addBook, addWork, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-03T20:00:00Z')
  ada = await server.reader('ada')
})

test('a top 5 accepts only books finished in its year, and keeps their order', async () => {
  // A book without a finish date gets the status `reading`, so that the test can tell an
  // unfinished book from one that was finished in another year. The two have different error
  // codes.
  const book = (title: string, finishedOn: string | null, rating: number | null = null) =>
    addBook(server.db, ada, { title, finishedOn, rating, status: finishedOn ? 'read' : 'reading' })
  const [plain, loved, old, open] = [
    await book('Plain', '2025-02-01'), await book('Loved', '2025-01-01', 5), await book('Old', '2024-01-01'), await book('Open', null),
  ]
  const titles = ({ books, candidates, saved }: Top5List) =>
    [books.map(({ title }) => title), candidates.map(({ title }) => title), saved]
  expect(titles(await ada.get('/top5/2025'))).toEqual([[], ['Loved', 'Plain'], false])
  // The saved order is the reverse of the candidates' order, so the test would fail if the server
  // sorted the chosen books.
  expect(titles(await ada.put('/top5/2025', { userBookIds: [plain, loved] }))).toEqual([['Plain', 'Loved'], ['Loved', 'Plain'], true])
  expect(await ada.errorCode('PUT', '/top5/2025', { userBookIds: [old] })).toBe('book_not_in_year')
  expect(await ada.errorCode('PUT', '/top5/2025', { userBookIds: [open] })).toBe('book_not_finished')
  expect(await ada.errorCode('PUT', '/top5/2025', { userBookIds: [plain, plain] })).toBe('invalid_body')
  expect(await ada.errorCode('GET', '/top5/1899')).toBe('invalid_year')

  // The new date is one day before the year begins. The book leaves both the list and the
  // candidates, but the list still counts as saved.
  await ada.patch(`/library/${plain}`, { finishedOn: '2024-12-31', localDate: '2025-03-03' })
  expect(titles(await ada.get('/top5/2025'))).toEqual([['Loved'], ['Loved'], true])
  // An empty list can be saved too, which differs from the first answer above, where nothing had
  // been saved yet.
  expect(titles(await ada.put('/top5/2025', { userBookIds: [] }))).toEqual([[], ['Loved'], true])
})

test('a book whose finish date is corrected returns to its top 5 if there is room', async () => {
  const ids: string[] = []
  for (const title of 'ABCDEF') ids.push(await addBook(server.db, ada, { title, finishedOn: '2025-02-01' }))
  // `others` holds D, E and F. The defaults are there for the type checker, since six books have
  // just been added.
  const [a = '', b = '', c = '', ...others] = ids
  const finishA = (finishedOn: string) => ada.patch(`/library/${a}`, { finishedOn, localDate: '2025-03-03' })
  const save = (...userBookIds: string[]) => ada.put('/top5/2025', { userBookIds })
  const titles = async () => (await ada.get<Top5List>('/top5/2025')).books.map(({ title }) => title).join('')
  await save(a, b, c)
  await finishA('2024-02-01')
  // While A belongs to 2024, the other five books fill the list. When A's date is changed back,
  // there is no room, so the list stays as it was saved.
  await save(c, b, ...others)
  await finishA('2025-02-01')
  expect(await titles()).toBe('CBDEF')

  await finishA('2024-02-01')
  // Now only two places are taken, so A returns. It goes to the end, not to the first place that
  // it had when the list was first saved.
  await save(c, b)
  await finishA('2025-02-01')
  expect(await titles()).toBe('CBA')
})

test('statistics and recaps mark private books as not shareable', async () => {
  await addBook(server.db, ada, { title: 'Open', finishedOn: '2025-03-02' })
  await addBook(server.db, ada, { title: 'Secret', finishedOn: '2025-03-01', private: true })
  const titlesAndShareable = (books: { title: string, shareable?: boolean }[]) =>
    books.map(({ title, shareable }) => [title, shareable])
  // The month and the year in review show the latest finish first, so the book of 2 March precedes
  // that of 1 March.
  const expected = [['Open', true], ['Secret', false]]
  const today = 'today=2025-03-03'
  expect(titlesAndShareable((await ada.get<MonthStats>(`/stats/month?month=2025-03&${today}`)).books)).toEqual(expected)
  expect(titlesAndShareable((await ada.get<YearReview>(`/stats/year-review?year=2025&${today}`)).covers)).toEqual(expected)
  const { books } = await ada.get<RecapDay>(`/recap?date=2025-03-03&${today}&from=2025-03-01`)
  // Neither book has minutes or pages in the log, so the recap orders them by id. Sorting by title
  // makes the result comparable.
  expect(titlesAndShareable(books).sort()).toEqual(expected)
})

test('the year in review ignores private books when it chooses the author for a shared picture, and marks private badges as not shareable', async () => {
  const book = (title: string, author: string, isPrivate = false) =>
    addBook(server.db, ada, { title, finishedOn: '2025-02-01', private: isPrivate, work: { authors: [author] } })
  // The author of the private books leads by three to two. The reader's own `topAuthor` therefore
  // differs from `sharedAuthor`, which must not reveal the private books.
  for (const title of ['One', 'Two', 'Three']) await book(title, 'Ann Secret', true)
  for (const title of ['Four', 'Five']) await book(title, 'Mara Linden')
  await server.db.insert(badgeLevels).values([
    { userId: ada.id, key: 'first_review', family: 'reviews' }, { userId: ada.id, key: 'night_owl', family: 'night_owl' },
  ])
  // With progress kept private, `night_owl` must not be shareable, while `first_review` still is,
  // so the setting doesn't apply to all badges alike.
  await ada.patch('/me/privacy', { progressVisibility: 'private' })
  const authors = { topAuthor: { name: 'Ann Secret', books: 3 }, sharedAuthor: { name: 'Mara Linden', books: 2 } }
  expect(await ada.get('/stats/all')).toMatchObject(authors)
  const review = await ada.get<YearReview>('/stats/year-review?year=2025&today=2025-03-03')
  expect(review).toMatchObject(authors)
  expect(Object.fromEntries(review.badges.map(({ key, shareable }) => [key, shareable])))
    .toEqual({ first_review: true, night_owl: false })
})

test('a recap adds up the reading of a day or a period', async () => {
  const id = await addBook(server.db, ada, { status: 'reading', title: 'Harbour', pageCount: 100 })
  await ada.post(`/library/${id}/progress`, { page: 10, minutes: 25, localDate: '2025-03-03' })
  // At 20:00 UTC it is already 4 March in time zones from UTC+4 eastwards, so this local date fits
  // the clock of the test.
  await ada.post(`/library/${id}/progress`, { page: 30, minutes: 5, localDate: '2025-03-04' })
  // Progress is given as the page reached, so the entries add 10 and 20 pages. Finishing the book
  // adds the remaining 70, which makes 100 for the week, but neither minutes nor a session.
  await ada.patch(`/library/${id}`, { status: 'read', localDate: '2025-03-04' })

  // Only the first entry belongs to this day, and its 25 minutes exceed the goal of 20.
  const day = await ada.get<RecapDay>('/recap?date=2025-03-03&today=2025-03-04')
  expect(day).toMatchObject({
    date: '2025-03-03', from: null, minutes: 25, pages: 10, sessions: 1, daysRead: 1, currentStreak: 1,
    state: 'stamp', kind: 'spring', goalMet: true, goalMinutes: 20,
  })
  // The period may end after `today`. `toEqual` compares the whole answer here, so the test fails
  // if a period gets values for the stamp or the goal.
  const week = await ada.get<RecapDay>('/recap?date=2025-03-09&today=2025-03-04&from=2025-03-03')
  expect(week).toEqual({
    date: '2025-03-09', from: '2025-03-03', minutes: 30, pages: 100, sessions: 2, daysRead: 2, currentStreak: 1,
    books: [{
      title: 'Harbour', authors: ['Mara Linden'], coverUrl: null, minutes: 30, pages: 100, finished: true, shareable: true,
    }],
  })
  expect(await ada.get('/recap?date=2025-03-01&today=2025-03-04')).toMatchObject({ minutes: 0, daysRead: 0, books: [], state: 'none' })
})

test('the year in review counts only the books and badges of its year', async () => {
  const book = (title: string, startedOn: string, finishedOn: string, pages: number, author = 'Mara Linden') =>
    addBook(server.db, ada, { title, startedOn, finishedOn, work: { pages, genres: ['crime'], authors: [author] } })
  // Both the first and the last day count, so Quick took two days. February has two finished books
  // and January one, which makes February the top month. Before has the most pages, so it would be
  // the thickest if books of other years were included.
  await book('Slow', '2025-01-01', '2025-01-31', 900)
  await book('Quick', '2025-02-01', '2025-02-02', 100)
  await book('Other', '2025-02-03', '2025-02-20', 0, 'Ann Reed')
  await book('Before', '2024-02-01', '2024-02-01', 2000)
  // The badge from an import is missing from the expected review below. `toMatchObject` also
  // compares the length of arrays, so an extra badge would fail the test.
  await server.db.insert(badgeLevels).values([
    { userId: ada.id, key: 'first_book', family: 'books', fromImport: true },
    { userId: ada.id, key: 'night_owl', family: 'night_owl' },
  ])
  expect(await ada.get<YearReview>('/stats/year-review?year=2025&today=2025-03-03')).toMatchObject({
    totals: { books: 3, pages: 1000, hours: 0 }, prevBooks: 1, genres: [{ genre: 'crime', percent: 100 }], topMonths: [2],
    fastest: { title: 'Quick', days: 2 }, thickest: { title: 'Slow' }, topAuthor: { name: 'Mara Linden', books: 2 },
    covers: [{ title: 'Other' }, { title: 'Quick' }, { title: 'Slow' }], badges: [{ key: 'night_owl' }], top5: [],
  })
  // Reading a book again adds another entry for the same work. Both entries count in the total, 3
  // + 2 = 5, but the work has only one cover.
  const workId = await addWork(server.db, 'Twice')
  for (const [rereadIndex, finishedOn] of ['2025-02-21', '2025-02-22'].entries()) {
    await addBook(server.db, ada, { workId, finishedOn, rereadIndex })
  }
  const { totals, covers } = await ada.get<YearReview>('/stats/year-review?year=2025&today=2025-03-03')
  expect([totals.books, covers.map(({ title }) => title)]).toEqual([5, ['Twice', 'Other', 'Quick', 'Slow']])
  // A year without books gives zeros, nulls and empty lists, not an error.
  expect(await ada.get('/stats/year-review?year=2020&today=2025-03-03')).toMatchObject({
    totals: { books: 0, pages: 0, hours: 0 }, genres: [], topMonths: [], fastest: null, thickest: null,
    topAuthor: null, covers: [],
  })
})
