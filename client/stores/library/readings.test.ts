// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CurrentUser, HomeData, UserBook } from '@contract/records'
import { fakeServer, type Call } from '@/testing/fakeServer'
import { newSessionState, pauseSession, resumeSession, stopSession } from '@/utils/reading/readingSession'
import { useAuthStore } from '../auth'
import { useLibraryStore } from '.'

/**
 * Page 10 of 200 is 5 percent, so the two positions agree.
 */
const userBook = (fields: Partial<UserBook> = {}) => ({
  id: 'emma', status: 'reading', progressPage: 10, percent: 5, pageCount: 200, lastReadAt: null, book: { id: 'work' }, ...fields,
}) as UserBook

/**
 * Months count from zero, so this is 3 March at 21:00 local time, the same day as in `today`.
 */
const evening = new Date(2025, 2, 3, 21)
/**
 * The day lacks 12 minutes for its stamp, so a session of 12 minutes reaches it exactly: 8 + 12 =
 * 20. The streak of 3 doesn't include this day yet.
 */
const today = {
  date: '2025-03-03', minutes: 8, goalMinutes: 20, minutesLeft: 12, stampMinutes: 20, stamped: false, currentStreak: 3,
}
const home = (fields: Partial<HomeData> = {}) => ({
  reading: [userBook()], today, week: [{ date: today.date, minutes: 8, state: 'none', kind: null }],
  booksReadThisYear: 3, booksGoal: 24, ...fields,
}) as HomeData

/** `shown()` returns today's minutes, whether there is a stamp, and the page of the book. */
async function openLibrary() {
  const server = fakeServer({
    [`GET /home?date=${today.date}`]: home(),
    'GET /home/books': { automatic: 'emma', chosen: [] },
  })
  const library = useLibraryStore()
  await library.loadHome()
  // The values are read from the store at each call, so the same function shows the state before
  // and after a response.
  const shown = () => [library.home?.today.minutes, library.home?.today.stamped, library.books.get('emma')?.progressPage]
  const posts = () => server.calls.filter(({ name }) => name === 'POST /sessions')
  return { server, library, shown, posts }
}

/** Creates a session of the reader Mara that has just ended. */
const readFor = (minutes: number) => stopSession(
  newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 10 }, Date.now() - minutes * 60_000))

/** The server's response to a saved session. */
const savedSession = (progressPage: number, id?: string) => ({
  userBook: userBook({ progressPage, lastReadAt: new Date(Date.now() - 300).toISOString() }),
  today: { ...today, minutes: 20, minutesLeft: 0, stamped: true, currentStreak: 4 },
  session: { id },
  newBadges: [],
})

/**
 * Readings that the server hasn't confirmed are kept under this prefix. An empty list means that
 * nothing is left to send.
 */
const storedKeys = () => Object.keys(localStorage).filter(key => key.startsWith('ruvo.unsent.'))

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
  // Only `Date` is faked, so the clock stands still while real timers keep running, which
  // `flushPromises` and the requests can rely on.
  vi.useFakeTimers({ now: evening, toFake: ['Date'] })
})
// One test fakes all timers, so they must be restored before the next one starts.
afterEach(() => { vi.useRealTimers() })

test('sends an unconfirmed session again with the same id, but only for its own reader', async () => {
  const { server, library, posts } = await openLibrary()
  const session = readFor(12)
  const first = library.saveSession(session, 10)
  // This saves the same session with another end page while the first request is still open. It is
  // sent only after the first response.
  const second = library.saveSession(session, 25)
  server.call('POST /sessions').answer(savedSession(10, session.sessionId))
  await first
  await flushPromises()
  const lost = server.call('POST /sessions')
  lost.dropConnection()
  await expect(second).rejects.toMatchObject({ code: 'offline' })

  // Jonas has no readings on this device, and those of Mara must not be sent in his name.
  await library.sendUnsent('jonas')
  expect(posts().at(-1)).toBe(lost)

  const sending = library.sendUnsent('mara')
  expect(posts().at(-1)).not.toBe(lost)
  // The body has to be identical, including the id, by which the server can tell that it is the
  // same session.
  expect(posts().at(-1)?.body).toEqual(lost.body)
  posts().at(-1)?.answer(savedSession(25, session.sessionId))
  expect(await sending).toEqual([])
  expect(storedKeys()).toEqual([])
})

test('counts an unsent session exactly once', async () => {
  const { server, library, shown } = await openLibrary()
  const session = readFor(12)
  const saving = library.saveSession(session, 25)
  // The 12 minutes count before the server responds: 8 + 12 = 20, which is enough for the stamp.
  expect(shown()).toEqual([20, true, 25])
  server.call('POST /sessions').dropConnection()
  await expect(saving).rejects.toThrow()
  await library.loadHome()
  expect(shown(), 'the response doesn\'t include the session').toEqual([20, true, 25])

  // Now home already includes the session, while the device still keeps it as unsent. Adding its
  // minutes again would show 32.
  server.rules[`GET /home?date=${today.date}`] = home({ reading: [savedSession(10).userBook], today: savedSession(10).today })
  await library.loadHome()
  expect(shown(), 'the server has counted the session, but its response was lost').toEqual([20, true, 25])

  const again = library.sendUnsent('mara')
  server.call('POST /sessions').answer(savedSession(25, session.sessionId))
  await again
  // The session is confirmed by now. Saving it with another page must move the position without
  // adding its minutes a second time.
  void library.saveSession(session, 30)
  expect(shown(), 'the end page has changed').toEqual([20, true, 30])
  // Page 10 is lower than the page shown, but it is the reader's latest entry, so it has to win
  // over 30.
  void library.saveSession(session, 10)
  expect(shown(), 'the end page has changed back to the first one').toEqual([20, true, 10])
})

test('shows no stamp if the minutes for it are reached only by rounding up', async () => {
  const { library, shown } = await openLibrary()
  // 8 + 11.7 = 19.7 minutes, which would round up to 20. Showing 19 keeps the minutes consistent
  // with the missing stamp.
  void library.saveSession(readFor(11.7), 25)
  expect(shown()).toEqual([19, false, 25])
})

test('counts offline reading after midnight on New Year\'s Eve in the new year', async () => {
  const { library } = await openLibrary()
  vi.setSystemTime(new Date(2026, 0, 1, 0, 20))
  // The session began at 23:50, so 10 minutes belong to 31 December and 20 to 1 January. The save
  // is never answered, and the empty handler only prevents an unhandled rejection.
  library.saveSession(readFor(30), 25).catch(() => {})
  // Home was loaded in March 2025, so its minutes, its count of books and its goal must not carry
  // over into 2026.
  expect(library.home).toMatchObject({ today: { date: '2026-01-01', minutes: 20 }, booksReadThisYear: 0, booksGoal: null })
  // The week starts on Monday, and 1 January 2026 is a Thursday, so the two days are the third and
  // fourth entries.
  expect(library.home?.week.map(({ minutes }) => minutes)).toEqual([0, 0, 10, 20, 0, 0, 0])
})

test('yesterday\'s stamp counts in the streak even if it was earned offline', async () => {
  const { library } = await openLibrary()
  // This brings 3 March to 20 minutes, so the streak grows from 3 to 4, although no response
  // arrives.
  library.saveSession(readFor(12), 25).catch(() => {})
  vi.setSystemTime(new Date(2025, 2, 4, 21))
  library.saveSession(readFor(25), 40).catch(() => {})
  // The 25 minutes of the next day earn another stamp, which makes the streak 5. The minutes of
  // the day before don't count for today.
  expect(library.home).toMatchObject({ today: { date: '2025-03-04', minutes: 25, stamped: true, currentStreak: 5 } })
})

test.for([
  ['before', today],
  ['after', { ...today, date: '2025-03-04', minutes: 0, minutesLeft: 20 }],
] as const)('a session over midnight earns two stamps, even while it is unsent, if home was loaded %s midnight', async ([, today]) => {
  const { server, library } = await openLibrary()
  const day = (date: string, minutes: number) => ({ date, minutes, state: 'none', kind: null }) as const
  server.rules[`GET /home?date=${today.date}`] = home({ today, week: [day('2025-03-03', 8), day('2025-03-04', 0)] })
  // The date is passed explicitly because the clock still shows the evening of 3 March in both
  // cases.
  await library.loadHome(today.date)
  const days = () => library.home?.week.map(({ minutes, state }) => `${minutes} ${state}`)
  const shown = () => [library.home?.today.currentStreak, days()]
  // The session lasts from 23:35 to 00:20. The first day gets 8 + 25 = 33 minutes and the second
  // gets 20, so both earn a stamp and the streak grows from 3 to 5.
  const both = [5, ['33 stamp', '20 stamp']]

  vi.setSystemTime(new Date(2025, 2, 4, 0, 20))
  const session = readFor(45)
  const saving = library.saveSession(session, 25)
  expect(shown()).toEqual(both)
  // The response has only the status of 4 March. The 25 minutes before midnight have to be added
  // on the device, or the first day would fall back to 8 once the session is no longer unsent.
  server.call('POST /sessions').answer({
    ...savedSession(25, session.sessionId), today: { ...savedSession(25).today, date: '2025-03-04', currentStreak: 5 },
  })
  await saving
  expect([storedKeys(), shown()]).toEqual([[], both])
})

test('shows the offline end page of a session that was paused overnight', async () => {
  const { server, library, shown } = await openLibrary()
  const lastNight = pauseSession(newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 10 }, Date.now() - 600_000))
  vi.setSystemTime(new Date(2025, 2, 4, 10))
  // The session consists of ten minutes in the evening and ten in the morning, with the night
  // between them as a pause.
  const session = stopSession(resumeSession(lastNight, Date.now() - 600_000))
  const stopping = library.saveSession(session, 10)
  // This is midnight, which is after the start of the session but before its end. A book with this
  // time must not hide the end page that is saved next.
  const lastReadAt = new Date(2025, 2, 4).toISOString()
  server.call('POST /sessions').answer({ ...savedSession(10, session.sessionId), userBook: userBook({ lastReadAt }) })
  await stopping
  library.saveSession(session, 25).catch(() => {})
  expect(shown().at(-1)).toBe(25)
})

test('a save without a response times out, and the next one is sent', async () => {
  const { library, posts } = await openLibrary()
  // Here the timers are faked as well, so that the test can reach the timeout without waiting.
  vi.useFakeTimers({ now: evening })
  // The expectation is attached at once, because the save fails while the clock is being advanced,
  // before `first` is awaited.
  const first = expect(library.saveSession(readFor(12), 10)).rejects.toMatchObject({ code: 'offline' })
  // Three attempts within 9 seconds must not send the session a second time while its request is
  // open.
  for (let seconds = 0; seconds < 9; seconds += 3) {
    library.sendUnsent('mara').catch(() => {})
    await vi.advanceTimersByTimeAsync(3000)
  }
  expect(posts(), 'the first request is still pending').toHaveLength(1)
  const next = readFor(1)
  library.saveSession(next, 10).catch(() => {})
  await vi.advanceTimersByTimeAsync(1500) // The request itself times out slightly later than the save.
  await first
  // After 10.5 seconds the first save has given up, and the next session is sent. There must be
  // exactly two requests, so the first session isn't repeated before it.
  expect(posts().map(({ body }) => body)).toMatchObject([{}, { id: next.sessionId }])
})

test('sends an invalid session again only after it has changed', async () => {
  const { server, library, posts } = await openLibrary()
  const session = readFor(12)
  const saving = library.saveSession(session, 10)
  server.call('POST /sessions').refuse('invalid_body')
  await expect(saving).rejects.toMatchObject({ code: 'invalid_body' })
  // The same body would be refused again, so this call must not send anything.
  await library.sendUnsent('mara')
  expect(posts()).toHaveLength(1)
  // Another end page changes the body, which makes the session worth sending again.
  library.saveSession(session, 25).catch(() => {})
  expect(posts()).toHaveLength(2)
})

test('sends unsent sessions of older app versions', async () => {
  const { server, library } = await openLibrary()
  const session = { id: 'old', userBookId: 'emma', startedAt: evening.toISOString(), durationS: 720, endPage: 25 }
  // The entry is written by hand, not through the app's code, so the test still fails if a change
  // to the storage format makes such entries unreadable.
  localStorage.setItem('ruvo.unsent.old', JSON.stringify({ readerId: 'mara', session }))
  const sending = library.sendUnsent('mara')
  expect(server.call('POST /sessions').body).toMatchObject(session)
  server.call('POST /sessions').answer(savedSession(25, 'old'))
  await sending
  expect(storedKeys()).toEqual([])
})

test('drops an unsent session of a deleted book, and returns the error', async () => {
  const { server, library, shown } = await openLibrary()
  const session = readFor(12)
  const saving = library.saveSession(session, 10)
  server.call('POST /sessions').dropConnection()
  await expect(saving).rejects.toThrow()

  const sending = library.sendUnsent('mara')
  server.call('POST /sessions').refuse('not_found', 404)
  // `sendUnsent` doesn't reject here. It returns the error, so that one deleted book can't stop
  // the other readings from being sent.
  expect(await sending).toMatchObject([{ code: 'not_found' }])
  // The 12 minutes and the stamp disappear together with the session: 20 falls back to 8.
  expect(shown()).toEqual([8, false, 10])
  expect(storedKeys()).toEqual([])
})

test('shows progress that was typed offline, and later sends it with the time of typing', async () => {
  const { server, library, shown } = await openLibrary()
  const post = () => server.call('POST /library/emma/progress')
  const typed = library.progress('emma', 30, 12)
  post().dropConnection()
  await expect(typed).rejects.toMatchObject({ code: 'offline' })
  expect(shown()).toEqual([20, true, 30])

  vi.setSystemTime(new Date(2025, 2, 3, 22))
  const throughHotspot = library.sendUnsent('mara')
  // The progress is sent at 22:00, but `at` must still be 21:00, when it was typed.
  expect(post().body).toMatchObject({ page: 30, minutes: 12, localDate: today.date, at: evening.toISOString() })
  // A hotspot may answer in place of the server. Neither an empty success nor a refusal in a
  // foreign format may remove the progress from the device.
  post().answer(null)
  await throughHotspot
  const refusedByHotspot = library.sendUnsent('mara')
  post().answer('Log in first', 400)
  await refusedByHotspot
  expect(storedKeys(), 'a hotspot\'s responses don\'t confirm the progress').toHaveLength(1)

  const sending = library.sendUnsent('mara')
  post().answer(savedSession(30))
  expect(await sending).toEqual([])
  expect([shown(), storedKeys()]).toEqual([[20, true, 30], []])
})

test.for([
  ['a percentage', undefined, 70, [0, 70]],
  ['a page', 80, undefined, [80, 0]],
] as const)('%s typed offline replaces the whole position if the page total is unknown', async ([, page, percent, position]) => {
  const { server, library } = await openLibrary()
  // Without a page count, a page can't be converted into a percentage or the other way round. The
  // book starts at page 10 and 5 percent, so the value that wasn't typed has to become 0 instead
  // of staying outdated.
  library.mergeBooks([userBook({ pageCount: null })])
  const shownPosition = () => [library.books.get('emma')?.progressPage, library.books.get('emma')?.percent]
  const typed = library.progress('emma', page, 0, percent)
  expect(shownPosition()).toEqual(position)
  server.call('POST /library/emma/progress').dropConnection()
  await expect(typed).rejects.toMatchObject({ code: 'offline' })
  // The failed request must not bring back the old position, because the progress is still waiting
  // to be sent.
  expect(shownPosition()).toEqual(position)
})

test('saving only minutes keeps the position from another device', async () => {
  const { server, library, shown } = await openLibrary()
  const typed = library.progress('emma', undefined, 12)
  expect(shown()).toEqual([20, true, 10])
  const { body, answer } = server.call('POST /library/emma/progress')
  // Sending the known page 10 would overwrite the position from the other device, so the body must
  // not contain a page at all.
  expect(body).not.toHaveProperty('page')
  answer(savedSession(150))
  await typed
  expect(shown()).toEqual([20, true, 150])
})

test.for([
  ['session confirmed', 0, (post: Call) => post.answer(savedSession(54)), true],
  ['session rejected', 0, (post: Call) => post.refuse('invalid_body'), true],
  ['session unsent', 0, (post: Call) => post.dropConnection(), false],
  ['session unsent for two days', 48, (post: Call) => post.dropConnection(), true],
] as const)('progress typed after a session waits up to two days until the session is settled: %s', async ([, hours, respond, isSent]) => {
  const { server, library, shown } = await openLibrary()
  const saving = library.saveSession(readFor(12), 54)
  server.call('POST /sessions').dropConnection()
  await expect(saving).rejects.toThrow()
  const typed = library.progress('emma', 45, 0)
  // Typing progress first sends the waiting session again. When that fails, the progress is kept
  // on the device without a request of its own.
  server.call('POST /sessions').dropConnection()
  await expect(typed).rejects.toMatchObject({ code: 'offline' })

  // The clock moves only in the last case, where the 48 hours are just enough to stop waiting.
  vi.setSystemTime(Number(evening) + hours * 3_600_000)
  const sending = library.sendUnsent('mara')
  expect(server.names()).not.toContain('POST /library/emma/progress')
  respond(server.call('POST /sessions'))
  await flushPromises()
  // A confirmed or rejected session is settled, so the progress may follow. If the connection is
  // lost, it follows only after two days.
  expect(server.names().includes('POST /library/emma/progress')).toBe(isSent)
  // Page 45 was typed after the session ended at 54, so it stays visible whatever happens to the
  // session.
  expect(shown()[2]).toBe(45)
  if (isSent) server.call('POST /library/emma/progress').answer(savedSession(45))
  await sending
})

test('sends lost progress again before progress that was typed later', async () => {
  const { server, library, shown } = await openLibrary()
  const post = () => server.call('POST /library/emma/progress')
  const savingWrongPage = library.progress('emma', 150, 0)
  post().dropConnection()
  await expect(savingWrongPage).rejects.toThrow()

  vi.setSystemTime(Number(evening) + 5000)
  // Saving the correction sends the lost page 150 again first. As that fails, page 80 isn't sent
  // yet.
  const savingCorrection = library.progress('emma', 80, 0)
  post().dropConnection()
  await expect(savingCorrection).rejects.toMatchObject({ code: 'offline' })
  // Requests without a page, such as those for home, are left out of the list.
  const postedPages = () => server.calls.flatMap(({ body }) => (body as { page?: number } | undefined)?.page ?? [])
  expect(postedPages(), 'the correction waits for the wrong page').toEqual([150, 150])

  const sending = library.sendUnsent('mara')
  // The server's time of entry is too late by the duration of the request, here 300 ms.
  const lastReadAt = new Date(Number(evening) + 300).toISOString()
  post().answer({ ...savedSession(150), userBook: userBook({ progressPage: 150, lastReadAt }) })
  await flushPromises()
  post().dropConnection()
  await sending
  // The correction follows as soon as the wrong page is confirmed, so the server receives both in
  // the order of typing.
  expect(postedPages()).toEqual([150, 150, 150, 80])
  // The correction was typed 5000 ms after the wrong page, which is later than the 300 ms in the
  // response, so it still replaces the confirmed page 150.
  expect(shown()[2]).toBe(80)
})

test('rolls back invalid progress', async () => {
  const { server, library, shown } = await openLibrary()
  const typed = library.progress('emma', 30, 12)
  server.call('POST /library/emma/progress').refuse('invalid_body')
  await expect(typed).rejects.toMatchObject({ code: 'invalid_body' })
  // Unlike a lost connection, a refusal by the server is final. Minutes, stamp and page return to
  // their old values, and nothing is kept for later.
  expect([shown(), storedKeys()]).toEqual([[8, false, 10], []])
})
