import { beforeEach, expect, test } from 'vitest'
import type { RecapDay, StampDay, StampMonth, StreakStatus, Top5List, YearReview } from '@contract/records'
import { addBook, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-03T20:00:00Z')
  ada = await server.reader('ada')
})

const read = (id: string, localDate: string, minutes: number, page = 0) => {
  setClock(`${localDate}T20:00:00Z`)
  return ada.post(`/library/${id}/progress`, { page, minutes, localDate })
}
const month = (today: string, of = today.slice(0, 7)) => ada.get<StampMonth>(`/stamps?month=${of}&today=${today}`)

test('a month of stamps, free days and designs', async () => {
  await ada.patch('/streak', { threshold: 'min10', today: '2025-03-03' })
  const crime = await addBook(server.db, ada, { status: 'reading', title: 'Harbour', work: { genres: ['crime', 'historical'] } })
  const poems = await addBook(server.db, ada, { status: 'reading', title: 'Tides', work: { genres: ['poetry'] } })
  await read(crime, '2025-03-03', 12)
  await read(poems, '2025-03-04', 15)
  await read(crime, '2025-03-06', 4)
  await read(crime, '2025-03-07', 50)

  const { days, ...figures } = await month('2025-03-08')
  expect(days).toHaveLength(31)
  expect(days.slice(2, 9).map(({ state, kind, minutes }) => [state, kind, minutes])).toEqual([
    ['stamp', 'thriller', 12], ['stamp', 'spring', 15], ['freeze', 'freeze', 0], ['freeze', 'freeze', 4],
    ['stamp', 'thriller', 50], ['none', null, 0], ['future', null, 0],
  ])
  expect(figures).toEqual({ currentStreak: 3, longestStreak: 3, hoursInMonth: 1, stampsInMonth: 3 })
  expect(await month('2025-03-08', '2025-04')).toMatchObject({ currentStreak: 3, hoursInMonth: 0, stampsInMonth: 0 })

  await ada.patch('/me/settings', { stampStyle: 'roman' })
  expect((await ada.get<StampDay>('/stamps/2025-03-04')).kind).toBe('romance')
})

test('a stamp stays, whatever is set or removed later, and a softer threshold earns today its own', async () => {
  const id = await addBook(server.db, ada, { status: 'reading' })
  await read(id, '2025-03-03', 15)
  await read(id, '2025-03-04', 15)
  expect((await month('2025-03-04')).stampsInMonth).toBe(0)
  expect(await ada.patch<StreakStatus>('/streak', { threshold: 'min10', today: '2025-03-04' }))
    .toMatchObject({ current: 1, stampsInMonth: 1, threshold: 'min10' })

  await ada.patch('/me/settings', { dailyGoalMinutes: 60 })
  await ada.patch('/streak', { threshold: 'goal', today: '2025-03-04' })
  await ada.delete(`/library/${id}`)
  expect((await month('2025-03-04')).days.slice(2, 4)).toEqual([
    { date: '2025-03-03', minutes: 0, state: 'none', kind: null },
    { date: '2025-03-04', minutes: 0, state: 'stamp', kind: 'spring' },
  ])
})

test('a stamp earned while the device is a day ahead of the server shows at once', async () => {
  const id = await addBook(server.db, ada, { status: 'reading' })
  await ada.post(`/library/${id}/progress`, { page: 0, minutes: 25, localDate: '2025-03-04' })
  expect((await ada.get<StampDay>('/stamps/2025-03-04')).kind).toBe('spring')
  expect((await ada.get<StampDay>('/stamps/2025-03-05')).kind).toBeNull()
})

test('the reader chooses the book of a day among those that lay open', async () => {
  const long = await addBook(server.db, ada, { status: 'reading', title: 'Long', work: { genres: ['horror'] } })
  const short = await addBook(server.db, ada, { status: 'reading', title: 'Short', work: { genres: ['scifi'] } })
  const open = await addBook(server.db, ada, { status: 'reading', title: 'Open', startedOn: '2025-02-20' })
  const closed = await addBook(server.db, ada, { title: 'Closed', startedOn: '2025-01-01', finishedOn: '2025-01-20' })
  await read(long, '2025-03-03', 25)
  await read(short, '2025-03-03', 5)

  const offered = async () => {
    const { kind, candidates } = await ada.get<StampDay>('/stamps/2025-03-03')
    return [kind, ...candidates.map(({ title, reason, startedOn }) => [title, reason, startedOn])]
  }
  expect(await offered()).toEqual([
    'horror', ['Long', 'stamped', null], ['Short', 'session', null], ['Open', 'reading', '2025-02-20'],
  ])
  await ada.patch('/stamps/2025-03-03', { userBookId: short })
  expect(await offered()).toEqual([
    'scifi', ['Short', 'stamped', null], ['Long', 'session', null], ['Open', 'reading', '2025-02-20'],
  ])
  await ada.patch('/stamps/2025-03-03', { userBookId: open })
  expect(await ada.refusal('PATCH', '/stamps/2025-03-03', { userBookId: closed })).toBe('not_found')
  expect(await ada.refusal('GET', '/stamps/2025-02-30')).toBe('not_found')
})

test('a top 5 holds finished books of its year, in the order given', async () => {
  const book = (title: string, finishedOn: string | null, rating: number | null = null) =>
    addBook(server.db, ada, { title, finishedOn, rating, status: finishedOn ? 'read' : 'reading' })
  const [plain, loved, old, open] = [
    await book('Plain', '2025-02-01'), await book('Loved', '2025-01-01', 5), await book('Old', '2024-01-01'), await book('Open', null),
  ]
  const titles = ({ books, candidates, saved }: Top5List) =>
    [books.map(({ title }) => title), candidates.map(({ title }) => title), saved]
  expect(titles(await ada.get('/top5/2025'))).toEqual([[], ['Loved', 'Plain'], false])
  expect(titles(await ada.put('/top5/2025', { userBookIds: [plain, loved] }))).toEqual([['Plain', 'Loved'], ['Loved', 'Plain'], true])
  expect(await ada.refusal('PUT', '/top5/2025', { userBookIds: [old] })).toBe('book_not_in_year')
  expect(await ada.refusal('PUT', '/top5/2025', { userBookIds: [open] })).toBe('book_not_finished')
  expect(await ada.refusal('PUT', '/top5/2025', { userBookIds: [plain, plain] })).toBe('invalid_body')
  expect(await ada.refusal('GET', '/top5/1899')).toBe('invalid_year')

  await ada.patch(`/library/${plain}`, { finishedOn: '2024-12-31', localDate: '2025-03-03' })
  expect(titles(await ada.get('/top5/2025'))).toEqual([['Loved'], ['Loved'], true])
  expect(titles(await ada.put('/top5/2025', { userBookIds: [] }))).toEqual([[], ['Loved'], true])
})

test('a recap adds up a day or a period', async () => {
  const id = await addBook(server.db, ada, { status: 'reading', title: 'Harbour', pageCount: 100 })
  await read(id, '2025-03-03', 25, 10)
  await read(id, '2025-03-04', 5, 30)
  await ada.patch(`/library/${id}`, { status: 'read', localDate: '2025-03-04' })

  const day = await ada.get<RecapDay>('/recap?date=2025-03-03&today=2025-03-04')
  expect(day).toMatchObject({
    date: '2025-03-03', from: null, minutes: 25, pages: 10, sessions: 1, daysRead: 1, currentStreak: 1,
    state: 'stamp', kind: 'spring', goalMet: true, goalMinutes: 20,
  })
  const week = await ada.get<RecapDay>('/recap?date=2025-03-09&today=2025-03-04&from=2025-03-03')
  expect(week).toEqual({
    date: '2025-03-09', from: '2025-03-03', minutes: 30, pages: 30, sessions: 2, daysRead: 2, currentStreak: 1,
    books: [{ title: 'Harbour', authors: ['Mara Linden'], coverUrl: null, minutes: 30, pages: 30, finished: true }],
  })
  expect(await ada.get('/recap?date=2025-03-01&today=2025-03-04')).toMatchObject({ minutes: 0, daysRead: 0, books: [], state: 'none' })
})

test('a year in review', async () => {
  const book = (title: string, startedOn: string, finishedOn: string, pages: number, author = 'Mara Linden') =>
    addBook(server.db, ada, { title, startedOn, finishedOn, work: { pages, genres: ['crime'], authors: [author] } })
  await book('Slow', '2025-01-01', '2025-01-31', 900)
  await book('Quick', '2025-02-01', '2025-02-02', 100)
  await book('Other', '2025-02-03', '2025-02-20', 0, 'Ann Reed')
  await book('Before', '2024-02-01', '2024-02-01', 2000)
  expect(await ada.get<YearReview>('/stats/year-review?year=2025&today=2025-03-03')).toMatchObject({
    totals: { books: 3, pages: 1000, hours: 0 }, prevBooks: 1, genres: [{ genre: 'crime', percent: 100 }], topMonths: [2],
    fastest: { title: 'Quick', days: 2 }, thickest: { title: 'Slow' }, topAuthor: { name: 'Mara Linden', books: 2 },
    covers: [{ title: 'Other' }, { title: 'Quick' }, { title: 'Slow' }], top5: [],
  })
  expect(await ada.get('/stats/year-review?year=2020&today=2025-03-03')).toMatchObject({
    totals: { books: 0, pages: 0, hours: 0 }, genres: [], topMonths: [], fastest: null, thickest: null,
    topAuthor: null, covers: [],
  })
})
