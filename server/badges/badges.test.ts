/*
 * Checks which badges a reader earns, when they are reported as new, and that they stay once
 * earned. Some tests put rows straight into the database and call `awardBadges` themselves; others
 * go through the API and read the new badges from its responses. They share a server, a reader who
 * is created again before each test, and a clock that the tests move by hand, so the clock must be
 * set before the request that depends on it.
 */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { AchievementList, ChangedUserBook, HomeData, SessionResult, UserBook } from '@contract/records'
import { reviews, works } from '../db/schema'
import { addBook, setClock, useServer, type TestReader } from '../testing'
import { awardBadges } from './award'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  // Noon UTC is 13:00 in Amsterdam, so `today` is the right date in both zones.
  setClock('2025-03-10T12:00:00Z')
  ada = await server.reader('ada', { timeZone: 'Europe/Amsterdam' })
})

const today = '2025-03-10'
/**
 * Leaves out `changed`, so all badges are checked, and returns only the keys of newly stored
 * levels.
 */
const award = async () => (await awardBadges(server.db, ada.id, { today })).map(({ key }) => key)
const list = (day = today) => ada.get<AchievementList>(`/achievements?today=${day}`)
/**
 * Takes the key of the whole badge, such as `books`, not of a level, such as `books_10`.
 */
const badge = async (key: string) => (await list()).items.find(item => item.key === key)

// The second pair of books sits on both limits: 8 to 9 March is two days and 500 pages are enough,
// while 7 to 9 March is three days and 499 pages are too few. The expected keys follow the order
// of `badges`.
test.each<[string, object, string[]]>([
  ['a plain book', {}, ['first_book']],
  ['a book without a date', { finishedOn: null }, ['first_book']],
  ['a long book read quickly', { startedOn: '2025-03-08', finishedOn: '2025-03-09', pageCount: 500 }, ['first_book', 'speed_reader', 'book_boss']],
  ['a shorter book read more slowly', { startedOn: '2025-03-07', finishedOn: '2025-03-09', pageCount: 499 }, ['first_book']],
  ['a reread as an audiobook', { rereadIndex: 1, format: 'audio' }, ['first_book', 'audiobook', 'rereader']],
  ['a book with several genres', { work: { genres: ['fantasy', 'cozy_fantasy'] } }, ['first_book', 'cozy_book', 'fantasy_book']],
  ['a scanned DNF book', { status: 'dnf', scanned: true }, ['brave_dnf', 'scanner']],
])('%s earns its badges once', async (_, columns, keys) => {
  // The columns come last, so a row of the table can replace the finish date, even with null.
  await addBook(server.db, ada, { finishedOn: '2025-03-09', ...columns })
  expect(await award()).toEqual(keys)
  expect(await award()).toEqual([])
})

test('an imported review earns a badge only if it has a text', async () => {
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  await server.db.insert(reviews).values({ userBookId, text: '', spoiler: false, visibility: 'friends', imported: true })
  expect(await award()).toEqual([])
  await server.db.update(reviews).set({ text: 'Fine.' })
  expect(await award()).toEqual(['first_review'])
})

/**
 * Starts and ends on page 0, so only the time counts. Pass the same `id` again to imitate a retry.
 * The local date is cut from the UTC time, whatever the reader's time zone is.
 */
const session = (userBookId: string, startedAt: string, durationS = 600, id = randomUUID()) => {
  setClock(startedAt)
  const localDate = startedAt.slice(0, 10)
  return ada.post<SessionResult>('/sessions', { id, userBookId, startedAt, durationS, startPage: 0, endPage: 0, localDate })
}

// Amsterdam is one hour ahead of UTC on this date. Night therefore runs from 22:00 until just
// before 04:00, and early morning from 04:00 until just before 07:00.
test.each([
  ['20:59', []], ['21:00', ['night_owl']], ['02:59', ['night_owl']], ['03:00', ['early_bird']], ['05:59', ['early_bird']],
  ['06:00', []],
])('a session begun at %s UTC in Amsterdam earns %j', async (time, keys) => {
  const book = await addBook(server.db, ada, { status: 'reading' })
  const { newBadges } = await session(book, `2025-03-11T${time}:00.000Z`)
  expect(newBadges.map(({ key }) => key)).toEqual(keys)
})

test('a session keeps its local hour after the reader’s time zone has changed', async () => {
  const book = await addBook(server.db, ada, { status: 'reading' })
  const nightAndMorningSessions = async () => [(await badge('night_owl'))?.fact, (await badge('early_bird'))?.fact]
  await ada.put('/me/time-zone', { timeZone: 'America/New_York' })
  await session(book, '2025-03-11T00:30:00.000Z') // Half past eight in the evening in New York.
  await session(book, '2025-03-12T02:30:00.000Z')
  expect(await nightAndMorningSessions()).toEqual([1, 0])
  // In Madrid the two sessions would have begun at 01:30 and 03:30, both at night. If the hours
  // were converted with the current zone, the count would be 2 instead of 1.
  await ada.put('/me/time-zone', { timeZone: 'Europe/Madrid' })
  await session(book, '2025-03-13T12:00:00.000Z')
  expect(await nightAndMorningSessions()).toEqual([1, 0])
})

test('the response to a retried session contains its badges again, while home shows them only until they are seen', async () => {
  const book = await addBook(server.db, ada, { status: 'reading' })
  const id = randomUUID()
  // Three hours are exactly the marathon limit, and 15 March 2025 is a Saturday, which prepares
  // the weekend badge below.
  const first = await session(book, '2025-03-15T12:00:00.000Z', 3 * 3600, id)
  expect(first.newBadges).toEqual([{
    key: 'marathon', family: 'marathon', level: 1, levels: 1, target: 1, icon: 'timer', season: null, seasonYear: null,
  }])
  // The level is already stored, so awarding again would find nothing new. The badge can be
  // returned because its level was saved with the session's id.
  expect((await session(book, '2025-03-15T12:00:00.000Z', 3 * 3600, id)).newBadges).toEqual(first.newBadges)
  expect((await session(book, '2025-03-16T12:00:00.000Z')).newBadges.map(({ key }) => key)).toEqual(['weekend_warrior'])

  const badgesOnHome = async () => (await ada.get<HomeData>('/home?date=2025-03-16')).badges.new.map(({ key }) => key).sort()
  expect(await badgesOnHome()).toEqual(['marathon', 'weekend_warrior'])
  // With `shown`, the badge leaves the home screen but stays new in the list of achievements. The
  // unknown key doesn't keep the other one from being marked.
  await ada.post('/achievements/seen', { keys: ['marathon', 'no_such_key'], shown: true })
  expect([await badgesOnHome(), (await badge('marathon'))?.new]).toEqual([['weekend_warrior'], true])
  await ada.post('/achievements/seen', { keys: ['marathon', 'weekend_warrior'] })
  expect([await badgesOnHome(), (await badge('marathon'))?.new]).toEqual([[], false])
})

test('the response to finishing a book contains the new badge, which stays earned after the book is deleted', async () => {
  for (let n = 0; n < 9; n++) await addBook(server.db, ada, { title: `Book ${n}` })
  // Stores `first_book` now, so that the tenth book brings only `books_10`.
  await award()
  const tenth = await addBook(server.db, ada, { status: 'reading', title: 'Tenth', pageCount: 120 })
  const { newBadges } = await ada.patch<ChangedUserBook>(`/library/${tenth}`, { status: 'read', localDate: today })
  expect(newBadges).toMatchObject([{ key: 'books_10', family: 'books', level: 2, levels: 5, target: 10, icon: 'book' }])

  await ada.delete(`/library/${tenth}`)
  // The level stays at 2 although nine books are left, while the progress towards the next target,
  // 25, follows the real count.
  expect(await badge('books')).toMatchObject({
    level: 2, earned: true, earnedAt: null, progress: 9, target: 25, fact: 9, shareable: true, new: true,
    levels: [{ key: 'first_book', rare: false }, { key: 'books_10' }, { earnedAt: null }, {}, { key: 'books_100', rare: true }],
  })
})

test('badges use the current pages and genres of a work', async () => {
  await addBook(server.db, ada, { work: { pages: 120, genres: [] } })
  const facts = async () => [(await badge('pages'))?.fact, (await badge('genres'))?.fact]
  expect(await facts()).toEqual([120, 0])
  // The figures read `total_pages` and `main_genre` from `user_books`, so a change to the work has
  // to reach them there.
  await server.db.update(works).set({ pages: 240, genres: ['crime'] })
  expect(await facts()).toEqual([240, 1])
})

test('badges stay after all books are deleted, the clock is put back and the time zone changes', async () => {
  for (const finishedOn of ['2025-03-01', '2025-03-02', '2025-03-03']) {
    await addBook(server.db, ada, { title: finishedOn, finishedOn, startedFromTbrOn: finishedOn })
  }
  await award()
  const book = await addBook(server.db, ada, { status: 'reading' })
  // Begins at 22:00 in Amsterdam and lasts ten hours, which is enough for `night_owl`, `marathon`
  // and the first level of `hours`.
  await session(book, '2025-03-11T21:00:00.000Z', 10 * 3600)
  const earned = async (day?: string) => (await list(day)).items.filter(item => item.earned).map(({ key }) => key)
  const earnedBefore = await earned('2025-03-11')
  expect(earnedBefore).toEqual(expect.arrayContaining(['books', 'hours', 'night_owl', 'marathon', 'season_spring_2025']))

  for (const { id } of await ada.get<UserBook[]>('/library')) await ada.delete(`/library/${id}`)
  // Goes back to a date before any of the reading, so no badge could be earned from the current
  // data.
  setClock('2024-07-01T12:00:00Z')
  await ada.patch('/me/settings', { timeZone: 'Pacific/Auckland' })
  await award()
  expect(await earned('2024-07-01')).toEqual(earnedBefore)
  expect(await badge('season_spring_2025')).toMatchObject({ progress: 0, fact: 3 })
})

test('a finish date in the previous season can still earn the badge of that season', async () => {
  for (const finishedOn of ['2025-02-01', '2025-02-02']) {
    await addBook(server.db, ada, { title: finishedOn, finishedOn, startedFromTbrOn: finishedOn })
  }
  const book = await addBook(server.db, ada, { status: 'reading' })
  setClock('2025-02-28T12:00:00Z')
  await ada.post(`/library/${book}/progress`, { page: 0, minutes: 600, localDate: '2025-02-28' })
  setClock('2025-03-01T12:00:00Z')
  // `seasonOf` gets the finish date, not today's date in March, so the winter badge is checked.
  // That winter carries the year in which it began, 2024.
  const { newBadges } = await ada.patch<ChangedUserBook>(
    `/library/${book}`, { status: 'read', finishedOn: '2025-02-28', localDate: '2025-03-01' })
  expect(newBadges.map(({ key }) => key)).toContain('season_winter_2024')
})

test('a session that lasts into spring can still earn the winter badge', async () => {
  for (const finishedOn of ['2025-02-01', '2025-02-02', '2025-02-03']) {
    await addBook(server.db, ada, { title: finishedOn, finishedOn, startedFromTbrOn: finishedOn })
  }
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  setClock('2025-03-01T00:30:00Z')
  // The session runs from 14:00 to 00:30 in Amsterdam. `earlier` holds the ten hours before
  // midnight, which belong to winter; only half an hour falls on 1 March.
  const { newBadges } = await ada.post<SessionResult>('/sessions', {
    id: randomUUID(), userBookId, startedAt: '2025-02-28T13:00:00.000Z', durationS: 10.5 * 3600, startPage: 0, endPage: 0,
    localDate: '2025-03-01', earlier: { localDate: '2025-02-28', durationS: 10 * 3600 },
  })
  expect(newBadges.map(({ key }) => key)).toContain('season_winter_2024')
})

test('lists all badges with their progress, and whether they may be shared', async () => {
  await ada.patch('/me/privacy', { progressVisibility: 'private' })
  for (const day of ['2025-02-01', '2025-02-02', '2025-02-03']) {
    await addBook(server.db, ada, { title: day, finishedOn: day, startedFromTbrOn: day, pageCount: 10 })
  }
  await award()
  const book = await addBook(server.db, ada, { status: 'reading' })
  setClock('2025-02-05T12:00:00Z')
  // These 600 minutes are ten hours, which earn `hours_10` and complete the winter badge.
  await ada.post(`/library/${book}/progress`, { page: 0, minutes: 600, localDate: '2025-02-05' })

  const { items, ...counts } = await list()
  // Twelve ladders, fourteen single badges and two seasons: the current one and the winter that
  // was earned.
  expect(items).toHaveLength(12 + 14 + 2)
  // The three earned badges are `books`, `hours` and the winter badge, each with one level, which
  // leaves 25 of 28.
  expect(counts).toEqual({ earned: 3, levels: 3, remaining: 25 })
  expect(items.slice(-2)).toMatchObject([
    { key: 'season_spring_2025', season: 'spring', seasonYear: 2025, earned: false, progress: 0, target: 3, fact: 0 },
    { key: 'season_winter_2024', season: 'winter', seasonYear: 2024, earned: true, progress: 3, target: 5, fact: 3 },
  ])
  // `hours` depends on the progress setting, which is private here, while `books` depends on that
  // of the shelves and can still be shared.
  expect(items.find(({ key }) => key === 'hours')).toMatchObject({ level: 1, progress: 10, target: 100, fact: 0, shareable: false })
  expect(items.find(({ key }) => key === 'books')).toMatchObject({ shareable: true })
})
