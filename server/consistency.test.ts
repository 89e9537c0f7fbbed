import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { addDays } from '@contract/days'
import type { Status } from '@contract/keys'
import type {
  AllTimeStats, CustomShelf, Day, HomeData, ImportJob, MemberCase, SessionResult, ShelfShareLink, StampMonth,
  StreakStatus, UserBook,
} from '@contract/records'
import { waitForBackgroundWork } from './background'
import { addBook, addWork, befriend, setClock, useServer } from './testing'
import { findInconsistencies } from './testing/consistency'
import { findInconsistenciesForOthers } from './testing/consistencyForOthers'

const server = useServer()

const goodreadsExport = [
  'Title,Author,My Rating,Date Read,Date Added,Exclusive Shelf,My Review',
  'Tide,Eva Storm,5,2025/02/28,2025/01/02,read,"Wet, but fine"',
  'Ebb,Eva Storm,3,2024/12/31,2024/01/02,read,',
  'Undated,Jo Berg,0,,2025/01/03,read,',
  'Later,Jo Berg,0,,2025/01/04,to-read,',
].join('\n')

test('all responses show a reader the same figures through weeks of reading', async () => {
  const ada = await server.reader('ada', { settings: { shelvesVisibility: 'everyone' } })
  const bo = await server.reader('bo')
  await befriend(server.db, ada, bo)

  let currentOffset = ''
  const moveToTimeZone = async (timeZone: string, utcOffset: string) => {
    currentOffset = utcOffset
    await ada.put('/me/time-zone', { timeZone })
  }
  let [today, now, midnight] = ['', new Date(), new Date()]
  const setTime = (day: Day, time: string) => {
    [today, now, midnight] = [day, new Date(`${day}T${time}:00${currentOffset}`), new Date(`${day}T00:00:00${currentOffset}`)]
    setClock(now)
  }
  const check = async (event: string) => expect(await findInconsistencies(ada, bo, today), `${today}: ${event}`).toEqual({})

  /** Saves a session when the timer stops, and again when the reader enters the page. */
  const saveSession = async (book: UserBook, minutes: number, startPage: number, endPage: number) => {
    const startedAt = new Date(now.getTime() - minutes * 60_000)
    const earlier = { localDate: addDays(today, -1), durationS: (midnight.getTime() - startedAt.getTime()) / 1000 }
    const session = {
      id: randomUUID(), userBookId: book.id, startedAt: startedAt.toISOString(), durationS: minutes * 60 + 31,
      startPage, localDate: today, ...(earlier.durationS > 0 && { earlier }),
    }
    await ada.post<SessionResult>('/sessions', { ...session, endPage: startPage })
    const result = await ada.post<SessionResult>('/sessions', { ...session, endPage })
    expect(result.today).toEqual((await ada.get<HomeData>(`/home?date=${today}`)).today)
    expect(result.userBook).toEqual(await ada.get(`/library/${book.id}`))
  }
  const addToLibrary = async (title: string, status: string, pages: number, genres: ['crime' | 'poetry']) =>
    ada.post<UserBook>('/library', { bookId: await addWork(server.db, title, { pages, genres }), status, localDate: today })
  const changeBook = (book: UserBook, fields: object) => ada.patch(`/library/${book.id}`, { ...fields, localDate: today })
  const startChallenge = (kind: string, config = {}) =>
    ada.post('/challenges', { kind, year: Number(today.slice(0, 4)), today, config })

  // In the evening, the server's UTC date is a day ahead of the reader's.
  await moveToTimeZone('America/Los_Angeles', '-08:00')
  setTime('2025-12-20', '17:30')
  await ada.put('/goals/plan', { year: 2025, booksPerYear: 4, dailyMinutes: 15, pagesPerWeek: null, today })
  const { id: job } = await ada.post<ImportJob>('/imports', { source: 'goodreads', csv: goodreadsExport })
  await waitForBackgroundWork()
  await ada.post(`/imports/${job}/commit`)
  await startChallenge('abc')
  await startChallenge('bingo', { template: 'season' })
  await check('imported a reading history')

  const harbour = await addToLibrary('Harbour', 'tbr', 300, ['crime'])
  const poems = await addToLibrary('Poems', 'reading', 90, ['poetry'])
  await changeBook(harbour, { status: 'reading' })
  await saveSession(harbour, 20, 0, 30)
  setTime('2025-12-21', '23:58')
  await saveSession(harbour, 40, 30, 70)
  await ada.post(`/library/${poems.id}/progress`, { page: 20, minutes: 10, localDate: today })
  await check('read in the last minutes of a day')
  setTime('2025-12-24', '00:10')
  await saveSession(harbour, 25, 70, 100)
  await check('read past midnight, after a day off')

  // From here on, the server's date is a day behind in the morning.
  await moveToTimeZone('Pacific/Auckland', '+13:00')
  for (const day of ['2025-12-24', '2025-12-25', '2025-12-26', '2025-12-27', '2025-12-28', '2025-12-29', '2025-12-30']) {
    setTime(day, '21:15')
    await saveSession(harbour, 47, 100, 120)
  }
  await changeBook(harbour, { status: 'read', rating: 4 })
  setTime('2025-12-31', '23:55')
  await changeBook(poems, { status: 'read', format: 'audio' })
  await check('finished a book in the last minutes of the year')
  const reread = await ada.post<UserBook>(`/library/${harbour.id}/reread`)
  setTime('2026-01-01', '00:20')
  await saveSession(reread, 45, 0, 60)
  await ada.put('/goals/plan', { year: 2026, booksPerYear: 12, dailyMinutes: 30, pagesPerWeek: null, today })
  await check('started a reread and set a goal for the new year')

  setTime('2026-01-03', '22:00')
  await ada.patch('/streak', { kind: 'weekly', today })
  await ada.patch('/streak', { threshold: 'page', today })
  await ada.post(`/library/${reread.id}/progress`, { page: 75, minutes: 0, localDate: today })
  await ada.put(`/library/${reread.id}/review`, {
    rating: 4.5, text: 'Better still.', spoiler: false, moods: ['sad'], pace: null, drivenBy: null, visibility: 'everyone',
    warnings: [],
  })
  await changeBook(reread, { status: 'read', pageCount: 280 })
  await ada.put('/top5/2026', { userBookIds: [reread.id] })
  await ada.post('/shelves', { name: 'By the sea', userBookIds: [reread.id, harbour.id] })
  await check('finished the reread with a new rating')

  await changeBook(poems, { finishedOn: '2026-01-02', startedOn: '2025-12-20' })
  await check('moved a finished book to another year')
  await changeBook(reread, { status: 'paused' })
  await check('paused a finished book')
  await ada.delete(`/library/${harbour.id}`)
  await check('removed a book with its reading time')

  setTime('2026-01-04', '09:00')
  const audiobook = await ada.post<UserBook>('/books/manual', {
    title: 'The Long Listen', author: 'Jo Berg', isbn: '9780000000019', format: 'audio', status: 'reading', localDate: today,
  })
  await ada.post(`/library/${audiobook.id}/progress`, { page: 0, percent: 30, minutes: 0, localDate: today })
  await check('listened to an audiobook')

  // Empty responses would be consistent, too, so check some figures.
  expect(await ada.get<AllTimeStats>('/stats/all')).toMatchObject({
    totals: { books: 4, pages: 90, hours: 1 }, perYear: [2024, 2025, 2026].map(year => ({ year, books: 1 })),
  })
  expect(await ada.get<StreakStatus>(`/streak?today=${today}`)).toMatchObject({ current: 3, stampsInMonth: 3, freezesLeft: 1 })
  expect(await ada.get<StampMonth>(`/stamps?month=2025-12&today=${today}`))
    .toMatchObject({ currentStreak: 14, longestStreak: 14, stampsInMonth: 11 })
}, 120_000)

test('all responses show others the same figures, however much the reader hides', async () => {
  const today = '2025-03-10'
  setClock(`${today}T20:00:00Z`)
  const ada = await server.reader('ada', { settings: { shelvesVisibility: 'everyone' } })
  const bo = await server.reader('bo')
  await befriend(server.db, ada, bo)
  const book = (title: string, status: Status) =>
    addBook(server.db, ada, { title, status, pageCount: 100, finishedOn: status === 'read' ? '2025-02-01' : null })
  const [harbour, tide] = [await book('Harbour', 'read'), await book('Tide', 'read')]
  await Promise.all([book('Salt', 'read'), book('Wreck', 'paused'), book('Ebb', 'tbr')])
  const { id } = await ada.post<CustomShelf>('/shelves', { name: 'By the sea', userBookIds: [harbour, tide] })
  const { token } = await ada.post<ShelfShareLink>('/share-link')

  const hidingSteps: [() => Promise<unknown>, number][] = [
    [() => ada.post(`/library/${harbour}/reread`), 6],
    [() => ada.put(`/library/${harbour}/private`, { private: true }), 4],
    [() => ada.put('/privacy/shelves', { shelf: 'custom', id, level: 'friends' }), 3],
    [() => ada.put('/privacy/shelves', { shelf: 'read', id: null, level: 'private' }), 2],
    [() => ada.patch('/me/privacy', { shelvesVisibility: 'friends' }), 0],
  ]
  for (const [step, booksLeft] of hidingSteps) {
    await step()
    expect(await findInconsistenciesForOthers(ada, bo, today)).toEqual({})
    expect((await bo.get<MemberCase>(`/k/${token}`)).totals.books).toBe(booksLeft)
  }
})
