/*
 * Tests the home screen, the goals and the streak settings through requests to a test server.
 * Before each test, the clock is set to the evening of Wednesday, 12 March 2025, and the reader
 * `ada` is created, so that weeks, years and the 90-day pace have known results. Most books and
 * friendships are put straight into the database, while the behaviour under test goes through the
 * API.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Visibility } from '@contract/keys'
import type { GoalPlan, HomeBooks, HomeData, StreakStatus } from '@contract/records'
import { addBook, addWork, befriend, block, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
const today = '2025-03-12'
let ada: TestReader

beforeEach(async () => {
  setClock(`${today}T20:00:00Z`)
  ada = await server.reader('ada')
})

const home = () => ada.get<HomeData>(`/home?date=${today}`)
const titles = (books: HomeData['reading']) => books.map(({ book }) => book.title)

test('home shows the stamps of the week, and the most recently read book first', async () => {
  const add = (title: string, startedOn: string) => addBook(server.db, ada, { status: 'reading', title, startedOn })
  const long = await add('Long open', '2025-01-01')
  await add('Just begun', '2025-03-10')
  await addBook(server.db, ada, { title: 'Done', finishedOn: '2025-02-02' })
  await addBook(server.db, ada, { title: 'Last year', finishedOn: '2024-02-02' })
  expect(titles((await home()).reading)).toEqual(['Just begun', 'Long open'])

  // Progress moves the book ahead of one that was started later. The 25 minutes also exceed the
  // initial daily goal of 20, which earns today's stamp.
  await ada.post(`/library/${long}/progress`, { page: 3, minutes: 25, localDate: today })
  const { reading, week, today: status, ...figures } = await home()
  expect(titles(reading)).toEqual(['Long open', 'Just begun'])
  expect(status).toMatchObject({ date: today, minutes: 25, stamped: true, currentStreak: 1 })
  expect(week.map(({ date, state }) => [date, state])).toEqual([
    ['2025-03-10', 'none'], ['2025-03-11', 'none'], [today, 'stamp'], ['2025-03-13', 'future'], ['2025-03-14', 'future'],
    ['2025-03-15', 'future'], ['2025-03-16', 'future'],
  ])
  // Only the book finished in February 2025 counts, not the one from 2024 or those still open.
  expect(figures).toMatchObject({ booksReadThisYear: 1, booksGoal: null })
})

test('the reader can choose the books on the home screen', async () => {
  const [a, b, c] = [1, 2, 3].map(number => addBook(server.db, ada, { status: 'reading', title: `${number}` }))
  const ids = await Promise.all([a, b, c])
  // The third book comes before the first, which shows that the reader's order is kept.
  const chosen = [ids[2], ids[0]]
  expect((await ada.put<HomeBooks>('/home/books', { chosen })).chosen).toEqual(chosen)
  // All three books are in progress, so it is their number that is refused, not their status.
  expect(await ada.errorCode('PUT', '/home/books', { chosen: ids })).toBe('invalid_body')
  expect(await ada.errorCode('PUT', '/home/books', { chosen: [await addBook(server.db, ada)] })).toBe('invalid_body')
  // The refused requests have left the earlier choice in place.
  expect((await ada.get<HomeBooks>('/home/books')).chosen).toEqual(chosen)
})

test('home shows the latest book of friends, unless it or their progress is private', async () => {
  const [bo, cy, di] = [await server.reader('bo'), await server.reader('cy'), await server.reader('di')]
  // Each friend finishes the same work twice, and only the later reading may appear in the news.
  for (const friend of [bo, cy, di]) {
    await befriend(server.db, ada, friend)
    const workId = await addWork(server.db, `By ${friend.username}`)
    await addBook(server.db, friend, { workId, finishedOn: '2025-03-09' })
    await addBook(server.db, friend, { workId, finishedOn: '2025-03-10', rereadIndex: 1 })
  }
  // The news reaches back two weeks, to 26 February, so this book is too old.
  await addBook(server.db, bo, { title: 'Long ago', finishedOn: '2025-02-10' })
  // This would be the newest line if it weren't private.
  await addBook(server.db, bo, { title: 'Secret', finishedOn: '2025-03-11', private: true })
  // The other two friends drop out for different reasons: `cy` hides their progress, and `di` has
  // blocked the reader.
  await cy.patch('/me/privacy', { progressVisibility: 'private' })
  await block(server.db, di, ada)
  expect((await home()).badges.friends).toMatchObject([
    { user: { username: 'bo' }, badge: null, title: 'By bo', finishedOn: '2025-03-10' },
  ])
})

test('home shows the badges of friends, except those earned with a private book or review', async () => {
  const finishBook = async (name: string, { isPrivate = false, shelves = 'friends' } = {}) => {
    const friend = await server.reader(name)
    await befriend(server.db, ada, friend)
    await friend.patch('/me/privacy', { shelvesVisibility: shelves })
    const book = await addBook(server.db, friend, { status: 'reading', private: isPrivate })
    // The book is finished through the API rather than inserted as read, so that the badge is
    // awarded as well.
    await friend.patch(`/library/${book}`, { status: 'read', localDate: today })
  }
  await finishBook('bo')
  await finishBook('cy', { isPrivate: true })
  await finishBook('di', { shelves: 'private' })
  const friendNews = async () => (await home()).badges.friends.map(({ user, badge }) => `${user.username} ${badge?.key}`).sort()
  // A line about a finished book has no badge, so it reads `bo undefined`. The other two friends
  // show neither the book nor the badge.
  expect(await friendNews()).toEqual(['bo first_book', 'bo undefined'])

  const review = { rating: 4, text: 'Salt.', spoiler: false, moods: [], pace: null, drivenBy: null, warnings: [] }
  // Saves a review twice, first with the given visibility and then for friends, and returns the
  // new badges that the friend sees on their own home screen.
  const writeReview = async (name: string, visibility: Visibility) => {
    const friend = await server.reader(name)
    await befriend(server.db, ada, friend)
    const path = `/library/${await addBook(server.db, friend, { status: 'reading' })}/review`
    await friend.put(path, { ...review, visibility })
    await friend.put(path, { ...review, visibility: 'friends' })
    return (await friend.get<HomeData>(`/home?date=${today}`)).badges.new.map(({ key }) => key)
  }
  expect(await writeReview('ed', 'friends')).toEqual(['first_review'])
  expect(await writeReview('flo', 'private')).toEqual(['first_review'])
  // The badge of `flo` was earned while the review was private, so it stays hidden from friends
  // even after the review is published.
  expect(await friendNews(), 'publishing the review later doesn’t show its badge').toEqual(['bo first_book', 'bo undefined', 'ed first_review'])
})

test('a reading goal belongs to one year and is also shown on the home screen', async () => {
  // Two books fall in 2025 and within the 90 days that start on 2024-12-13. The third counts only
  // for the previous year.
  for (const finishedOn of ['2025-01-20', '2025-02-20', '2024-05-01']) {
    await addBook(server.db, ada, { title: finishedOn, finishedOn })
  }
  const plan = () => ada.get<GoalPlan>(`/goals/plan?today=${today}`)
  // 71 days gone, two books in the last 90: 2 + 294 × 2 ÷ 90
  expect(await plan()).toEqual({
    year: 2025, prevYear: 2024, prevBooks: 1, prevHours: 0, booksPerYear: null, dailyMinutes: 20, pagesPerWeek: null,
    forecast: 9,
  })
  await ada.put('/goals/plan', { year: 2025, booksPerYear: 24, dailyMinutes: 30, pagesPerWeek: 200, today })
  // This request leaves out the pages per week, so the 200 saved before must survive.
  await ada.put('/me/goals', { year: 2025, booksPerYear: 12, dailyMinutes: 45 })
  expect(await plan()).toMatchObject({ booksPerYear: 12, dailyMinutes: 45, pagesPerWeek: 200 })
  expect(await home()).toMatchObject({ booksGoal: 12, today: { goalMinutes: 45 } })
  // Another year has no goal for books yet, but the daily minutes apply regardless of the year.
  expect(await ada.get<GoalPlan>(`/goals/plan?year=2026&today=${today}`)).toMatchObject({ booksPerYear: null, dailyMinutes: 45 })
})

// The first row gives 3.96, rounded to 4. In the second, 5 days remain: 1 + 5 × (89 × 20 ÷ 365) ÷
// 90 = 1.27, rounded to 1.
test.each([
  // The pace is unknown for 89 of the last 90 days: 1 + 91 × (89 × 12 ÷ 365) ÷ 90
  ['2025-10-01', 12, 4],
  ['2025-12-26', 20, 1],
])('the forecast for a reader who signs up on %s assumes the pace of their goal of %i books for earlier days', async (day, booksPerYear, forecast) => {
  // The clock has to change before the reader is created, so that the sign-up falls on the tested
  // day.
  setClock(`${day}T12:00:00Z`)
  const newReader = await server.reader('late')
  // This book counts for the year but lies outside the last 90 days, so it adds nothing to the
  // pace.
  await addBook(server.db, newReader, { finishedOn: '2025-02-01' })
  await newReader.put('/me/goals', { year: 2025, booksPerYear, dailyMinutes: 20 })
  expect(await newReader.get<GoalPlan>(`/goals/plan?today=${day}`)).toMatchObject({ forecast })
})

test.each([
  [{ booksPerYear: 0 }, 'invalid_goal'], [{ dailyMinutes: 4 }, 'invalid_goal'], [{ pagesPerWeek: 24 }, 'invalid_goal'],
  [{ year: 1999 }, 'invalid_year'], [{ today: '2025-03-20' }, 'invalid_body'],
])('refuses a plan with %o with the error %s', async (change, code) => {
  // The plan is valid by itself, so each error comes from the one field that a row changes. The
  // date in the last row is eight days ahead of the clock.
  const plan = { year: 2025, booksPerYear: 24, dailyMinutes: 30, pagesPerWeek: null, today }
  expect(await ada.errorCode('PUT', '/goals/plan', { ...plan, ...change })).toBe(code)
})

test('the reader can change the kind of streak and disable days off', async () => {
  const streak = { current: 0, longest: 0, freezes: true, freezesLeft: 2, stampsInMonth: 0, today }
  expect(await ada.get<StreakStatus>(`/streak?today=${today}`))
    .toEqual({ ...streak, kind: 'daily', threshold: 'goal', reminderEnabled: false, reminderTime: '20:30' })
  expect(await ada.patch('/streak', { kind: 'weekly', today })).toMatchObject({ ...streak, kind: 'weekly' })
  // The weekly kind from the previous request remains, since a patch changes only the settings it
  // contains.
  expect(await ada.patch('/streak', { freezes: false, today })).toMatchObject({ kind: 'weekly', freezes: false })
  expect(await ada.errorCode('PATCH', '/streak', { kind: 'yearly', today })).toBe('invalid_streak_kind')
  expect(await ada.errorCode('PATCH', '/streak', { threshold: 'min5', today })).toBe('invalid_streak_threshold')
})
