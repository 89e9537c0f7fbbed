import { beforeEach, expect, test } from 'vitest'
import type { StampDay, StampMonth, StreakStatus } from '@contract/records'
import { addBook, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-03T20:00:00Z')
  ada = await server.reader('ada')
})

const read = (id: string, localDate: string, minutes: number) => {
  setClock(`${localDate}T20:00:00Z`)
  return ada.post(`/library/${id}/progress`, { page: 0, minutes, localDate })
}
const stampMonth = (today: string, month = today.slice(0, 7)) =>
  ada.get<StampMonth>(`/stamps?month=${month}&today=${today}`)

test('a month lists its stamps with their designs, and its days off', async () => {
  await ada.patch('/streak', { threshold: 'min10', today: '2025-03-03' })
  const crime = await addBook(server.db, ada, { status: 'reading', title: 'Harbour', work: { genres: ['crime', 'historical'] } })
  const poems = await addBook(server.db, ada, { status: 'reading', title: 'Tides', work: { genres: ['poetry'] } })
  await read(crime, '2025-03-03', 12)
  await read(poems, '2025-03-04', 15)
  await read(crime, '2025-03-06', 4)
  await read(crime, '2025-03-07', 50)

  const { days, ...figures } = await stampMonth('2025-03-08')
  expect(days).toHaveLength(31)
  expect(days.slice(2, 9).map(({ state, kind, minutes }) => [state, kind, minutes])).toEqual([
    ['stamp', 'thriller', 12], ['stamp', 'spring', 15], ['freeze', 'freeze', 0], ['freeze', 'freeze', 4],
    ['stamp', 'thriller', 50], ['none', null, 0], ['future', null, 0],
  ])
  expect(figures).toEqual({ currentStreak: 3, longestStreak: 3, hoursInMonth: 1, stampsInMonth: 3 })
  expect(await stampMonth('2025-03-08', '2025-04')).toMatchObject({ currentStreak: 3, hoursInMonth: 0, stampsInMonth: 0 })

  await ada.patch('/me/settings', { stampStyle: 'roman' })
  expect((await ada.get<StampDay>('/stamps/2025-03-04')).kind).toBe('romance')
})

test('a lower threshold earns a stamp for today, which stays if the threshold rises or the book is removed', async () => {
  const id = await addBook(server.db, ada, { status: 'reading' })
  await read(id, '2025-03-03', 15)
  await read(id, '2025-03-04', 15)
  expect((await stampMonth('2025-03-04')).stampsInMonth).toBe(0)
  expect(await ada.patch<StreakStatus>('/streak', { threshold: 'min10', today: '2025-03-04' }))
    .toMatchObject({ current: 1, stampsInMonth: 1, threshold: 'min10' })

  await ada.patch('/me/settings', { dailyGoalMinutes: 60 })
  await ada.patch('/streak', { threshold: 'goal', today: '2025-03-04' })
  await ada.delete(`/library/${id}`)
  expect((await stampMonth('2025-03-04')).days.slice(2, 4)).toEqual([
    { date: '2025-03-03', minutes: 0, state: 'none', kind: null },
    { date: '2025-03-04', minutes: 0, state: 'stamp', kind: 'spring' },
  ])
})

test('the goal of a new reader applies to their first evening, even if their local date is before the sign-up date', async () => {
  setClock('2025-03-04T01:30:00Z')
  await ada.patch('/me/settings', { dailyGoalMinutes: 10 })
  await ada.put('/me/time-zone', { timeZone: 'America/New_York' })
  const id = await addBook(server.db, ada, { status: 'reading' })
  expect(await ada.post(`/library/${id}/progress`, { page: 0, minutes: 12, localDate: '2025-03-03' }))
    .toMatchObject({ today: { goalMinutes: 10, stamped: true } })
})

test('shows a new stamp at once if the device is a day ahead of the server', async () => {
  const id = await addBook(server.db, ada, { status: 'reading' })
  await ada.post(`/library/${id}/progress`, { page: 0, minutes: 25, localDate: '2025-03-04' })
  expect((await ada.get<StampDay>('/stamps/2025-03-04')).kind).toBe('spring')
  expect((await ada.get<StampDay>('/stamps/2025-03-05')).kind).toBeNull()
})

test('offers a book once for a day on which it was finished and begun again', async () => {
  const first = await addBook(server.db, ada, { title: 'Twice', startedOn: '2025-03-01', status: 'reading' })
  await read(first, '2025-03-03', 25)
  await ada.patch(`/library/${first}`, { status: 'read', localDate: '2025-03-03' })
  await ada.post(`/library/${first}/reread`)

  const { candidates } = await ada.get<StampDay>('/stamps/2025-03-03')
  expect(candidates.map(({ userBookId, reason }) => [userBookId, reason])).toEqual([[first, 'stamped']])
})

test('the reader can choose the book of a stamp among those in progress that day', async () => {
  const begun = { status: 'reading', startedOn: '2025-03-01' } as const
  const long = await addBook(server.db, ada, { ...begun, title: 'Long', work: { genres: ['horror'] } })
  const short = await addBook(server.db, ada, { ...begun, title: 'Short', work: { genres: ['scifi'] } })
  const open = await addBook(server.db, ada, { status: 'reading', title: 'Open', startedOn: '2025-02-20' })
  await addBook(server.db, ada, { status: 'reading', title: 'Undated', addedOn: '2025-03-02' })
  const closed = await addBook(server.db, ada, { title: 'Closed', startedOn: '2025-01-01', finishedOn: '2025-01-20' })
  const dropped = await addBook(server.db, ada, { title: 'Dropped', startedOn: '2025-01-01', status: 'reading' })
  await read(dropped, '2025-02-28', 5)
  await ada.patch(`/library/${dropped}`, { status: 'dnf', localDate: '2025-02-28' })
  await read(long, '2025-03-03', 25)
  await read(short, '2025-03-03', 5)

  const designAndCandidates = async () => {
    const { kind, candidates } = await ada.get<StampDay>('/stamps/2025-03-03')
    return [kind, ...candidates.map(({ title, reason, startedOn }) => [title, reason, startedOn])]
  }
  expect(await designAndCandidates()).toEqual([
    'horror', ['Long', 'stamped', null], ['Short', 'session', null], ['Open', 'reading', '2025-02-20'],
    ['Undated', 'reading', null],
  ])
  await ada.patch('/stamps/2025-03-03', { userBookId: short })
  expect(await designAndCandidates()).toEqual([
    'scifi', ['Short', 'stamped', null], ['Long', 'session', null], ['Open', 'reading', '2025-02-20'],
    ['Undated', 'reading', null],
  ])
  await ada.patch('/stamps/2025-03-03', { userBookId: open })
  expect(await ada.errorCode('PATCH', '/stamps/2025-03-03', { userBookId: closed })).toBe('not_found')
  expect(await ada.errorCode('GET', '/stamps/2025-02-30')).toBe('not_found')

  // Five minutes earned no stamp, so there is no book to choose.
  expect(await ada.get<StampDay>('/stamps/2025-02-28')).toMatchObject({ kind: null, minutes: 5, candidates: [] })
  expect(await ada.errorCode('PATCH', '/stamps/2025-02-28', { userBookId: open })).toBe('not_found')
})
