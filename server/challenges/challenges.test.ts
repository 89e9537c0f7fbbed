/*
 * Exercises the challenge endpoints through a test server and its database, mostly as the reader
 * ada. Before each test the clock is set to the evening of 10 March 2025 and ada is created. The
 * helpers below start challenges, add finished books and reduce a board to its filled slots, so
 * that the tests can compare short objects. Starting a challenge also moves the clock, so a test
 * that depends on a later time must set it again afterwards.
 */
import { eq } from 'drizzle-orm'
import { beforeEach, expect, test } from 'vitest'
import type { Challenge, ChallengeOverview, SeasonChallenge, SeasonTask, TbrLetters } from '@contract/records'
import { userBooks, users } from '../db/schema'
import { runDueJobs } from '../jobs'
import { addBook, addBuddyRead, addWork, befriend, password, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader
let startedChallenges: number

beforeEach(async () => {
  startedChallenges = 0
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

const today = '2025-03-10'
/**
 * The counter becomes the last digit of the minute: the first challenge starts at 12:00, the
 * second at 12:01. That leaves room for ten per test. `year` can differ from the year of `day`, as
 * when a card of an earlier year is replaced.
 */
const start = (kind: string, config = {}, day = today, year = Number(day.slice(0, 4))) => {
  // Each challenge is newer than the one before.
  setClock(`${day}T12:0${startedChallenges++}:00Z`)
  return ada.post<Challenge>('/challenges', { kind, year, today: day, config })
}
const overview = (day = today) => ada.get<ChallengeOverview>(`/challenges?today=${day}`)
const finishedBook = (title: string, finishedOn: string, columns = {}) =>
  addBook(server.db, ada, { title, finishedOn, ...columns })
/**
 * Maps slot keys to source and title, such as `{ H: 'auto The Harbour' }`. Empty slots are left
 * out, so comparing with toEqual also proves that no other slot is filled.
 */
const filledSlots = ({ slots }: Challenge) => Object.fromEntries(slots.flatMap(({ key, source, book }) =>
  book ? [[key, `${source} ${book.title}`]] : []))

test('an alphabet board fills automatically, skips articles if set, and accepts manual picks', async () => {
  const harbour = await finishedBook('The Harbour', '2025-01-05')
  await finishedBook('Hills', '2025-02-05')
  const old = await finishedBook('Old', '2024-12-31')
  // Neither this unfinished book nor the one finished a day before the year starts may appear on
  // the board.
  const open = await finishedBook('Open', '2025-01-01', { status: 'reading', finishedOn: null })
  const abc = await start('abc')
  // One of 26 letters is 3.8 percent, which is reported as 4.
  expect(abc).toMatchObject({ done: 1, total: 26, percent: 4, status: 'active', endsOn: '2025-12-31', count: null })
  // Without its article, The Harbour competes with Hills for H. It was finished first, so it gets
  // the slot, and it can't move because no other letter fits it. Hills stays in the list of books
  // without a slot.
  expect(filledSlots(abc)).toEqual({ H: 'auto The Harbour' })
  expect(abc.books.map(({ book, letter }) => [book.title, letter])).toEqual([['Hills', 'H'], ['The Harbour', 'H']])

  const path = `/challenges/${abc.id}`
  // With articles counted, The Harbour moves to T, which leaves H to Hills.
  expect(filledSlots(await ada.patch(path, { skipArticles: false, today }))).toEqual({ T: 'auto The Harbour', H: 'auto Hills' })
  const pick = (key: string, userBookId: string | null) => ada.put<Challenge>(`${path}/slots/${key}`, { userBookId, today })
  // A manual pick needn't match the letter. The picked book also gives up the slot that it filled
  // automatically.
  expect(filledSlots(await pick('X', harbour))).toEqual({ X: 'manual The Harbour', H: 'auto Hills' })
  // Picking the same book for Y removes it from X, since a book holds one slot at most.
  expect(filledSlots(await pick('Y', harbour))).toEqual({ Y: 'manual The Harbour', H: 'auto Hills' })
  // Removing the pick makes the book available to automatic filling again, so it returns to T.
  expect(filledSlots(await pick('Y', null))).toEqual({ T: 'auto The Harbour', H: 'auto Hills' })

  const refusal = (key: string, userBookId: string) => ada.errorCode('PUT', `${path}/slots/${key}`, { userBookId, today })
  // Slot keys are compared exactly, so a lower-case letter isn't a slot.
  expect(await refusal('x', harbour)).toBe('invalid_slot')
  expect(await refusal('X', old)).toBe('book_not_in_year')
  // The status is checked before the date. Otherwise a book without a finish date would be
  // reported as being outside the year.
  expect(await refusal('X', open)).toBe('book_not_finished')
  expect(await refusal('X', await addBook(server.db, await server.reader('eve')))).toBe('not_found')
})

test('an alphabet board skips the articles of the device’s language if the reader chose none', async () => {
  await finishedBook('Os Maias', '2025-01-05')
  const letters = ({ books }: Challenge) => books.map(({ letter }) => letter)
  const abc = await start('abc')
  expect(letters(abc)).toEqual(['O'])
  // The challenge itself isn't changed. Its letters are worked out on each request, so the new
  // locale takes effect at once.
  await server.db.update(users).set({ deviceLocale: 'pt' })
  expect(letters(await ada.get(`/challenges/${abc.id}?today=${today}`))).toEqual(['M'])
})

test('a finished book fills the letter under which it was offered on the TBR', async () => {
  // The language of the work decides here: O is a Portuguese article, so the letter is C.
  await addBook(server.db, ada, { title: 'O Crime', work: { languages: ['pt'] }, status: 'tbr' })
  for (const title of ['Łuk', '1984']) await addBook(server.db, ada, { title, status: 'tbr' })
  const workId = await addWork(server.db, 'The Harbour')
  await addBook(server.db, ada, { workId, finishedOn: '2024-05-01' })
  // The same work has a reading finished in 2024 and a new one on the TBR. The earlier reading
  // must not hide the planned reread.
  await addBook(server.db, ada, { workId, status: 'tbr', rereadIndex: 1 })
  await addBook(server.db, ada, { title: 'Open', status: 'reading' })
  const { id } = await start('abc')
  const offeredLetters = () => ada.get<TbrLetters>(`/challenges/${id}/tbr`)
  // The empty string belongs to 1984, and Łuk counts as L. The book that is already being read
  // isn't offered.
  expect(Object.values(await offeredLetters()).toSorted()).toEqual(['', 'C', 'H', 'L'])
  await ada.patch(`/challenges/${id}`, { skipArticles: false, today })
  const offered = await offeredLetters()
  // With articles counted, C becomes O and H becomes T. The other two stay as they are.
  expect(Object.values(offered).toSorted()).toEqual(['', 'L', 'O', 'T'])

  // Finishes the whole TBR at once, so that each offered letter can be compared with the one the
  // finished book gets. Both sides are keyed by work.
  await server.db.update(userBooks).set({ status: 'read', finishedOn: today }).where(eq(userBooks.status, 'tbr'))
  const { books } = await ada.get<Challenge>(`/challenges/${id}?today=${today}`)
  expect(Object.fromEntries(books.map(({ book, letter }) => [book.workId, letter]))).toEqual(offered)
})

test('a reading goal starts a challenge for its year', async () => {
  for (const day of ['2025-01-05', '2025-01-06', '2025-03-01']) await finishedBook(day, day)
  await ada.put('/goals/plan', { year: 2025, booksPerYear: 10, dailyMinutes: 20, pagesPerWeek: null, today })
  setClock('2025-03-10T21:00:00Z')
  await ada.put('/goals/plan', { year: 2026, booksPerYear: 20, dailyMinutes: 20, pagesPerWeek: null, today })
  // The challenge for 2025 comes first, although the one for 2026 was created later.
  const [goal, next] = (await overview()).active
  expect([goal?.year, next?.year]).toEqual([2025, 2026])
  expect(goal).toMatchObject({ kind: 'count', done: 3, total: 10, percent: 30, onTrack: true })
  expect(await ada.get(`/challenges/${goal?.id}?today=${today}`)).toMatchObject({
    count: { target: 10, read: 3, ahead: 0, perMonth: [2, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0], latest: [{ title: '2025-03-01' }, {}, {}] },
    slots: [],
  })
  // The goal has already created a count challenge for 2025, and there can be one per year.
  expect(await ada.errorCode('POST', '/challenges', { kind: 'count', year: 2025, today, config: {} })).toBe('challenge_exists')
  // Saving the goal again changes the target of the existing challenge. Three books now meet a
  // goal of 3, so it moves to the completed list.
  await ada.put('/goals/plan', { year: 2025, booksPerYear: 3, dailyMinutes: 20, pagesPerWeek: null, today })
  expect(await overview()).toMatchObject({
    active: [{ year: 2026 }], completed: [{ status: 'completed', percent: 100 }], badgesEarned: 2,
  })
})

/**
 * A custom card needs exactly 25 texts. The index of a text is also the key of its square, from 0
 * to 24.
 */
const texts = Array.from({ length: 25 }, (_, square) => `Square ${square}`)

test('a second season card can be started only after the first is archived', async () => {
  const season = await start('bingo', { template: 'season' })
  expect(season).toMatchObject({ season: 'spring', endsOn: '2025-05-31', config: { template: 'season' } })
  const customCard = await start('bingo', { template: 'custom', custom: texts })
  expect(customCard.slots[24]).toEqual({ key: '24', source: '', book: null, auto: false, prompt: 'custom', text: 'Square 24' })
  const again = { kind: 'bingo', year: 2025, today, config: { template: 'season' } }
  // The custom card started in between makes no difference: duplicates are looked for among cards
  // of the same template.
  expect(await ada.errorCode('POST', '/challenges', again)).toBe('challenge_exists')
  expect((await overview()).available).toEqual(['count', 'abc', 'color', 'genre', 'bingo'])

  await ada.patch(`/challenges/${season.id}`, { status: 'archived', today })
  // Archiving twice is accepted. The second request leaves the time of archiving as it was.
  expect(await ada.patch(`/challenges/${season.id}`, { status: 'archived', today })).toMatchObject({ status: 'archived' })
  expect((await overview()).active.map(({ id }) => id)).toEqual([customCard.id])
  await start('bingo', { template: 'season' })
  // Spring ended the day before, so the new season card is no longer active, while the custom card
  // runs until the end of the year.
  expect((await overview('2025-06-01')).active.map(({ id }) => id)).toEqual([customCard.id])
})

test('the overview keeps listing full and unfinished boards after the end of the year', async () => {
  const customCard = await start('bingo', { template: 'custom', custom: texts })
  // Started a day later than the others, which makes it the newest challenge even though more are
  // started after it.
  const abc = await start('abc', {}, '2025-03-11')
  const spring = await start('bingo', { template: 'season' })
  const full = await start('color')
  await start('genre')
  await ada.put('/goals/plan', { year: 2025, booksPerYear: 12, dailyMinutes: 20, pagesPerWeek: null, today })
  expect((await overview()).completed).toEqual([])

  const colours = ['#000000', '#ffffff', '#f6c6c6', '#c00000', '#7a4a20', '#e08000', '#e0c000', '#00a040', '#0060c0', '#8000c0']
  // The index runs from 0 to 9, so the books are finished from 10 to 19 April, one for each slot
  // of the colour board. They share a title, so they fill just one letter.
  for (const [day, coverColor] of colours.entries()) await finishedBook('The Harbour', `2025-04-1${day}`, { coverColor })
  const { active, completed } = await overview('2026-01-01')
  expect(active).toEqual([])
  // The full board comes first, although the alphabet board is newer. The season card, which ended
  // in May, is last. The genre board and the reading goal were started too, but aren't expected
  // here.
  expect(completed.map(({ id, status, done }) => [id, status, done])).toEqual([
    [full.id, 'completed', 10], [abc.id, 'active', 1], [customCard.id, 'active', 0], [spring.id, 'active', 3],
  ])
})

const pickBook = (card: Challenge, square: string, userBookId: string) =>
  ada.put<Challenge>(`/challenges/${card.id}/slots/${square}`, { userBookId, today })
const archive = ({ id }: Challenge) => ada.patch(`/challenges/${id}`, { status: 'archived', today })

test('a new custom card keeps the books of squares that stay the same, unless the old card was full', async () => {
  const customCard = await start('bingo', { template: 'custom', custom: texts })
  for (const square of ['0', '7']) await pickBook(customCard, square, await finishedBook(square, today))
  const changed = await start('bingo', { template: 'custom', custom: ['Another', ...texts.slice(1)] })
  // The text of square 0 has changed, so its book stays behind. Square 7 has the same text and
  // keeps its book.
  expect(filledSlots(changed)).toEqual({ 7: 'manual 7' })

  await archive(customCard)
  // Fills the other 24 squares, so that the card is full until the book in square 7 is reopened.
  for (const { key, book } of changed.slots) {
    if (!book) await pickBook(changed, key, await finishedBook(key, today))
  }
  const reopenedBook = `/library/${changed.slots[7]?.book?.userBookId}`
  await ada.patch(reopenedBook, { localDate: today, status: 'paused' })
  const incomplete = await start('bingo', { template: 'custom', custom: texts })
  // 24 picks are copied, as square 0 has a different text again. The paused book in square 7 is
  // among them but doesn't count, which leaves 23.
  expect(incomplete.done, 'a card with a reopened book isn’t full').toBe(23)
  await ada.patch(reopenedBook, { localDate: today, status: 'read', finishedOn: today })
  const finished = await ada.get<Challenge>(`/challenges/${incomplete.id}?today=${today}`)
  expect(finished.slots[7]?.book?.title, 'the reopened book has moved to the new card').toBe('7')

  await pickBook(incomplete, '0', await finishedBook('Last', today))
  // The former card is full and hasn't been archived, so it keeps its picks.
  const empty = await start('bingo', { template: 'custom', custom: texts })
  expect(empty.done, 'the books of a full card aren’t copied').toBe(0)
})

test.each([
  ['classic', { template: 'classic' }, { template: 'season' }],
  ['custom', { template: 'custom', custom: texts }, { template: 'classic' }],
])('a stopped %s card comes back with its books', async (_, config, otherConfig) => {
  const stopped = await start('bingo', config)
  await pickBook(stopped, '0', await finishedBook('Emma', today))
  const other = await start('bingo', otherConfig)
  await archive(stopped)
  const { stoppedCustomTexts } = await ada.get<Challenge>(`/challenges/${other.id}?today=${today}`)
  // The classic case has no custom card at all, so there are no texts to bring back.
  expect(stoppedCustomTexts).toEqual('custom' in config ? texts : null)

  const again = await start('bingo', config)
  // The source shows that the pick itself was copied, and that the book wasn't just placed by a
  // rule.
  expect(again.slots[0]).toMatchObject({ source: 'manual', book: { title: 'Emma' } })
})

test('a season card starts without the books that were picked for the season before', async () => {
  const spring = await start('bingo', { template: 'season' })
  const book = await finishedBook('Emma', today)
  await pickBook(spring, '0', book)
  await archive(spring)
  // Picks are taken over from a card whose period starts on the same day. Spring and summer cards
  // share a template but not a period.
  const summer = await start('bingo', { template: 'season' }, '2025-06-01')
  // Moves the book into the summer. Without this, a pick copied by mistake would not count and the
  // test would pass anyway.
  await ada.patch(`/library/${book}`, { finishedOn: '2025-06-01', localDate: '2025-06-01' })
  const { slots } = await ada.get<Challenge>(`/challenges/${summer.id}?today=2025-06-01`)
  expect(slots[0]?.source).not.toBe('manual')
})

test('a new custom card is filled with the books in the request, but only with the reader’s own', async () => {
  const book = await finishedBook('Fantasy', today)
  const others = await addBook(server.db, await server.reader('eve'), { finishedOn: today })
  // Three cases in one request: the reader's own book, a book of another reader, and a square
  // beyond the 25 of the card. The last two are dropped without an error.
  const customCard = await ada.post<Challenge>('/challenges', {
    kind: 'bingo', year: 2025, today, config: { template: 'custom', custom: texts }, books: { 3: book, 4: others, 99: book },
  })
  expect(filledSlots(customCard)).toEqual({ 3: 'manual Fantasy' })
})

test('a new custom card isn’t filled with a book of another year, even if its finish date is corrected later', async () => {
  const book = await finishedBook('Fantasy', '2024-12-31')
  const customCard = await ada.post<Challenge>('/challenges', {
    kind: 'bingo', year: 2025, today, config: { template: 'custom', custom: texts }, books: { 3: book },
  })
  // The pick was refused when the card was created, so there is nothing stored that the corrected
  // date could bring to life. Squares of custom cards aren't filled automatically either.
  await ada.patch(`/library/${book}`, { finishedOn: today, localDate: today })
  expect(filledSlots(await ada.get(`/challenges/${customCard.id}?today=${today}`))).toEqual({})
})

// Each row changes one part of a valid request for an alphabet board. Next year is refused because
// it is March, not December. Last year is refused because only bingo cards can be renewed. The
// custom cards have 24 texts and a blank text, and the last row claims a day three days ahead of
// the server's clock.
test.each<[string, object]>([
  ['invalid_kind', { kind: 'chess' }],
  ['invalid_year', { year: 2026 }],
  ['invalid_year', { year: 2024 }],
  ['invalid_config', { kind: 'bingo' }],
  ['invalid_config', { kind: 'bingo', config: { template: 'custom', custom: texts.slice(1) } }],
  ['invalid_config', { kind: 'bingo', config: { template: 'custom', custom: [...texts.slice(1), '  '] } }],
  ['invalid_body', { today: '2025-03-13' }],
])('responds with %s to a new challenge with %o', async (code, change) => {
  expect(await ada.errorCode('POST', '/challenges', { kind: 'abc', year: 2025, today, config: {}, ...change })).toBe(code)
})

test('a winter card counts all books finished in the winter, whether the card was started in December or January', async () => {
  setClock('2025-12-20T12:00:00Z')
  ada = await server.reader('eva')
  // One book on each side of both ends of the winter. The first and last day count, the days next
  // to them don't.
  for (const day of ['2025-11-30', '2025-12-01', '2026-02-28', '2026-03-01']) await finishedBook(day, day)
  const december = await start('bingo', { template: 'season' }, '2025-12-20')
  expect(december).toMatchObject({ year: 2025, endsOn: '2026-02-28', season: 'winter' })
  const days = ({ books }: Challenge) => books.map(({ book }) => book.finishedOn)
  expect(days(december)).toEqual(['2026-02-28', '2025-12-01'])

  setClock('2026-01-10T12:00:00Z')
  // The first card is neither full nor over, so a second one for the same winter would be refused
  // if this one weren't archived.
  await ada.patch(`/challenges/${december.id}`, { status: 'archived', today: '2026-01-10' })
  // The request still names 2025. For a bingo card, an earlier year is taken as a renewal and
  // replaced by the current one, 2026. The period remains the whole winter, so the December book
  // counts again.
  const january = await start('bingo', { template: 'season' }, '2026-01-10', 2025)
  expect(january).toMatchObject({ year: 2026, endsOn: '2026-02-28' })
  expect(days(january)).toEqual(['2026-02-28', '2025-12-01'])

  // Last year's full card can still be opened, and replaced.
  expect(await start('bingo', { template: 'classic' }, '2026-03-01', 2025)).toMatchObject({ year: 2026 })
})

test('a season shows its tasks, its books and the friends who take part', async () => {
  const ben = await server.reader('ben')
  // Takes the same step as ben, but must be missing from the list of friends because of this
  // setting.
  const shy = await server.reader('shy', { settings: { progressVisibility: 'private' } })
  for (const friend of [ben, shy]) {
    await befriend(server.db, ada, friend)
    const started = { status: 'reading', startedFromTbrOn: '2025-03-02' } as const
    await addBook(server.db, friend, started)
  }
  await addBook(server.db, ben, { private: true, finishedOn: '2025-03-02', status: 'read' })

  const workId = await addWork(server.db, 'Together')
  await addBuddyRead(server.db, { workId, readers: [ada, ben], joinedAt: '2025-03-05T12:00:00Z' })
  const task = async (key: string) => {
    const { tasks } = await ada.get<SeasonChallenge>(`/challenges/season?today=${today}`)
    return tasks.find(task => task.key === key)
  }
  // Finished the day before the shared read was joined, so it doesn't complete the task. Moving
  // the date to 6 March does.
  const earlier = await addBook(server.db, ada, { workId, finishedOn: '2025-03-04' })
  expect(await task('together')).toMatchObject({ done: false, running: true })
  await ada.patch(`/library/${earlier}`, { finishedOn: '2025-03-06', localDate: today })
  expect(await task('together')).toMatchObject({ done: true, running: false, doneOn: '2025-03-06', bookTitle: 'Together' })

  // Finished on the last day of winter, so it must not be among the books of the spring.
  await finishedBook('Winter', '2025-02-28')
  await finishedBook('Second', '2025-03-07')
  await finishedBook('Third', '2025-03-08')
  const tbrBook = await addBook(server.db, ada, { title: 'Piled', status: 'tbr' })
  await ada.patch(`/library/${tbrBook}`, { status: 'reading', localDate: today })
  // Two days with 300 minutes each give the 600 minutes and the streak of 2 that are expected
  // below.
  for (const localDate of ['2025-03-09', today]) {
    setClock(`${localDate}T20:00:00Z`)
    await ada.post(`/library/${tbrBook}/progress`, { page: 0, minutes: 300, localDate })
  }

  const { tasks, friends, books, ...season } = await ada.get<SeasonChallenge>(`/challenges/season?today=${today}`)
  // From 10 March to 31 May there are 83 days, counting today. Four of the five tasks are done,
  // all but the streak, and three are enough for the badge.
  expect(season).toEqual({
    season: 'spring', year: 2025, start: '2025-03-01', end: '2025-05-31', daysLeft: 83, done: 4, total: 5, needed: 3,
    badgeEarned: true,
  })
  expect(tasks.map(({ key, progress, doneOn, bookTitle }: SeasonTask) => [key, progress, doneOn, bookTitle])).toEqual([
    ['streak', 2, null, null], ['start_tbr', 1, today, 'Piled'], ['books', 3, '2025-03-08', 'Third'],
    ['minutes', 600, today, null], ['together', 1, '2025-03-06', 'Together'],
  ])
  expect(friends.map(({ user, done, total }) => [user.username, done, total])).toEqual([['ben', 1, 5]])
  expect(books.map(({ book }) => book.title)).toEqual(['Third', 'Second', 'Together'])
})

test('a book finished in a shared read still counts after the other member’s account is deleted', async () => {
  const ben = await server.reader('ben')
  const workId = await addWork(server.db, 'Together')
  await addBuddyRead(server.db, { workId, readers: [ada, ben], joinedAt: '2025-03-05T12:00:00Z' })
  await addBook(server.db, ada, { workId, finishedOn: '2025-03-06' })
  await ben.post('/me/delete', { password })
  // Lets 41 days pass, so that jobs that have become due since the deletion run. The day is still
  // in spring, so the request below asks for the same season.
  setClock('2025-04-20T12:00:00Z')
  await runDueJobs(server.services)
  const { tasks } = await ada.get<SeasonChallenge>('/challenges/season?today=2025-04-20')
  expect(tasks.find(({ key }) => key === 'together')).toMatchObject({ done: true, doneOn: '2025-03-06' })
})
