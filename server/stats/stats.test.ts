/*
 * Tests the statistics routes through a test server, with a fixed day and five finished books
 * whose figures can be added up by hand. Every test starts with a new reader, and those that need
 * the books add them with `readHistory`. That adds no reading time, so hours stay 0 unless a test
 * logs minutes with `readFor`.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AllTimeStats, MonthStats, StatsComparison, YearStats } from '@contract/records'
import { addBook, befriend, block, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
const today = '2025-03-12'
let ada: TestReader

/** Title, start, finish, pages, genres, rating, format. */
const history = [
  ['Harbour', '2025-03-01', '2025-03-02', 300, ['crime', 'historical'], 4.5, 'paper'],
  ['Tides', '2025-02-20', '2025-03-10', 200, ['nonfiction'], 4, 'audio'],
  ['Salt', null, '2025-01-15', 100, ['crime'], null, null],
  ['Wreck', '2023-06-01', '2023-06-30', 900, [], 0.5, 'ebook'],
  ['Undated', null, null, 50, ['poetry'], null, 'paper'],
] as const

beforeEach(async () => {
  // Set again before each test, because `readFor` moves the clock.
  setClock(`${today}T20:00:00Z`)
  ada = await server.reader('ada')
})

async function readHistory(reader: TestReader) {
  for (const [title, startedOn, finishedOn, pages, genres, rating, format] of history) {
    // The spread makes a mutable copy, since `as const` turns the genres into readonly tuples.
    const work = { pages, genres: [...genres] }
    await addBook(server.db, reader, { title, startedOn, finishedOn, rating, format, work })
  }
}

const readFor = async (reader: TestReader, id: string, localDate: string, minutes: number) => {
  // Stamps are awarded up to one day after the clock's date, so the clock has to keep up with the
  // day being logged. The last call decides what time it is for the rest of the test.
  setClock(`${localDate}T20:00:00Z`)
  await reader.post(`/library/${id}/progress`, { page: 0, minutes, localDate })
}

test('month statistics count the books, hours and weeks of the month', async () => {
  await readHistory(ada)
  // This book is never finished: it adds minutes to the month, but no book or pages.
  const open = await addBook(server.db, ada, { status: 'reading', title: 'Open', format: 'audio' })
  // This day shares week 9 with 1 and 2 March but belongs to February, so its 30 minutes must not
  // show up below.
  await readFor(ada, open, '2025-02-28', 30)
  await readFor(ada, open, '2025-03-02', 45)
  await readFor(ada, open, '2025-03-12', 60)

  const month = await ada.get<MonthStats>(`/stats/month?month=2025-03&today=${today}`)
  // The minutes are 45 + 60 = 105, or 1.75 hours, rounded to 2. Harbour took 2 days because both
  // the first and the last day count. The streak is 1, since nine days were missed before 12
  // March.
  expect(month).toMatchObject({
    totals: { books: 2, pages: 500, hours: 2 },
    genres: [{ genre: 'crime', books: 1, percent: 50 }, { genre: 'nonfiction', books: 1, percent: 50 }],
    fastest: { title: 'Harbour', days: 2 }, books: [{ title: 'Tides' }, { title: 'Harbour' }],
    weeks: [{ week: 9, minutes: 45 }, { week: 10, minutes: 0 }, { week: 11, minutes: 60 }],
    avgHoursPerWeek: 0.6, streak: 1, streakKind: 'daily', hasPrev: true, hasNext: false,
  })
  expect(await ada.get(`/stats/month?month=2025-03&today=2025-05-20`), 'a past month shows its own longest streak')
    .toMatchObject({ streak: 1 })
  expect(await ada.get(`/stats/month?month=2025-01&today=${today}`)).toMatchObject({ streak: 0 })
  // The time was logged on an audiobook, so this filter removes the hours along with Tides.
  expect(await ada.get(`/stats/month?month=2025-03&today=${today}&formats=paper,ebook`))
    .toMatchObject({ totals: { books: 1, pages: 300, hours: 0 } })
  // April is still to come on this day, so it has no weeks to average over.
  expect(await ada.get(`/stats/month?month=2025-04&today=${today}`))
    .toMatchObject({ totals: { books: 0, pages: 0, hours: 0 }, weeks: [], avgHoursPerWeek: 0, fastest: null })
})

test('year and all-time statistics count the finished books', async () => {
  await readHistory(ada)
  // Each book counts for one main genre: Harbour is crime but not historical, so crime has 2 of 3
  // books, or 67 percent. Salt has no format and falls under paper. Undated belongs to no year.
  expect(await ada.get<YearStats>(`/stats/year?year=2025&today=${today}`)).toEqual({
    totals: { books: 3, pages: 600, hours: 0 }, perMonth: [1, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0], topMonths: [3],
    genres: [{ genre: 'crime', percent: 67 }, { genre: 'nonfiction', percent: 33 }],
    formats: [{ format: 'paper', percent: 67 }, { format: 'audio', percent: 33 }], hasPrev: true, hasNext: false,
  })
  // Undated counts in the totals but in no year, so the years add up to 4 of 5 books. The average
  // is (4.5 + 4 + 0.5) / 3 = 3.
  expect(await ada.get<AllTimeStats>('/stats/all')).toMatchObject({
    totals: { books: 5, pages: 1550, hours: 0, rated: 3, avgRating: 3 },
    perYear: [{ year: 2023, books: 1 }, { year: 2024, books: 0 }, { year: 2025, books: 3 }],
    ratings: [1, 0, 0, 1, 1].map((books, index) => ({ stars: index + 1, books })),
    topAuthor: { name: 'Mara Linden', books: 5 }, thickest: { title: 'Wreck' }, thinnest: { title: 'Undated' },
  })
  // One book matches, so it is the thickest and isn't repeated as the thinnest.
  expect(await ada.get('/stats/all?genre=poetry')).toMatchObject({ thickest: { title: 'Undated' }, thinnest: null })
  expect(await ada.get('/stats/all?genre=romance')).toEqual({
    totals: { books: 0, pages: 0, hours: 0, rated: 0, avgRating: null }, perYear: [], ratings: [],
    topAuthor: null, sharedAuthor: null, thickest: null, thinnest: null,
  })
})

// Both ends of a period count: 15 January to 2 March matches Salt and Harbour. Wreck has no
// genres, so it counts as fiction and as "other". A period leaves out Undated.
test.each([
  ['', 5], ['from=2025-01-15&to=2025-03-02', 2], ['to=2024-12-31', 1], ['kind=fiction', 4], ['kind=nonfiction', 1],
  ['genre=other', 1], ['genre=historical', 0], ['formats=paper', 3], ['formats=ebook,audio&kind=fiction', 1], ['mood=sad', 1],
])('the filter "%s" matches %i books', async (filter, books) => {
  await readHistory(ada)
  // An abandoned book gets the same mood below as a finished one. It must not be counted, so "sad"
  // matches 1 book and not 2.
  const reviewed = await addBook(server.db, ada, { status: 'dnf' })
  const { books: all } = await ada.get<{ books: number }>('/stats/count')
  expect(all).toBe(5)
  const [first] = (await ada.get<MonthStats>(`/stats/month?month=2025-03&today=${today}`)).books
  for (const id of [reviewed, first?.userBookId]) {
    await ada.put(`/library/${id}/review`, {
      rating: null, text: '', spoiler: false, moods: ['sad'], pace: null, drivenBy: null, visibility: 'private', warnings: [],
    })
  }
  // Both routes have to agree on what a filter matches.
  expect(await ada.get(`/stats/count?${filter}`)).toEqual({ books })
  expect((await ada.get<AllTimeStats>(`/stats/all?${filter}`)).totals.books).toBe(books)
})

const compare = (b: string) => ada.get<StatsComparison>(`/stats/compare?a=year:2025&b=${b}&today=${today}`)

test('compares a year with another year, a period and the TBR', async () => {
  await readHistory(ada)
  await addBook(server.db, ada, { status: 'tbr', tbrOn: '2025-02-01', title: 'Later', work: { pages: 80, genres: ['horror'] } })
  // Wreck is the only book of 2023 and has no genre, so "other" differs by 100 points, the biggest
  // gap.
  expect(await compare('year:2023')).toMatchObject({
    a: { kind: 'year', year: 2025, totals: { books: 3, pages: 600, hours: 0, avgRating: 4.3 } },
    b: { kind: 'year', year: 2023, totals: { books: 1, pages: 900, avgRating: 0.5 } },
    genres: [{ genre: 'other', a: 0, b: 100 }, { genre: 'crime', a: 67, b: 0 }, { genre: 'nonfiction', a: 33, b: 0 }],
    biggest: { genre: 'other', a: 0, b: 100 }, runningMonth: 3,
  })
  expect((await compare('period:2025-01-01..2025-01-31')).b)
    .toMatchObject({ kind: 'period', year: null, from: '2025-01-01', to: '2025-01-31', totals: { books: 1 }, perMonth: null })
  // The TBR comes back as side `a` although the request names it as `b`. Unread books have no
  // hours or ratings, hence null instead of 0.
  expect(await compare('tbr:2025')).toMatchObject({
    a: { kind: 'tbr', year: 2025, totals: { books: 1, pages: 80, hours: null, avgRating: null }, perMonth: null },
    b: { kind: 'read', year: 2025, totals: { books: 3 } },
  })
  // An implausible year, a period that ends before it starts and an unknown kind are all rejected.
  for (const b of ['year:1', 'period:2025-02-01..2025-01-01', 'shelf:1']) {
    expect(await ada.errorCode('GET', `/stats/compare?a=year:2025&b=${b}&today=${today}`)).toBe('invalid_body')
  }
})

test('compares a year with that of a friend, if friends may see it', async () => {
  const bo = await server.reader('bo')
  await readHistory(bo)
  // If this private book leaked into the comparison, bo would have 4 books and 1599 pages.
  await addBook(server.db, bo, { title: 'Secret', finishedOn: '2025-02-02', private: true, work: { pages: 999 } })
  const refusal = () => ada.errorCode('GET', `/stats/compare?a=year:2025&b=friend:bo&today=${today}`)
  expect(await refusal()).toBe('not_found')

  await befriend(server.db, ada, bo)
  const { b } = await compare('friend:bo')
  expect(b).toMatchObject({ kind: 'friend', year: 2025, user: { username: 'bo' }, totals: { books: 3, pages: 600, hours: 0 } })
  // Hiding progress removes just the hours, which become null; hiding the shelves refuses the
  // whole comparison.
  await bo.patch('/me/privacy', { progressVisibility: 'private' })
  expect((await compare('friend:bo')).b.totals).toMatchObject({ books: 3, hours: null })
  await bo.patch('/me/privacy', { shelvesVisibility: 'private' })
  expect(await refusal()).toBe('not_found')
  // The shelves are opened again first, so that the block alone explains the last refusal.
  await bo.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  await block(server.db, bo, ada)
  expect(await refusal()).toBe('not_found')
})
