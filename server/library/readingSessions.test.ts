/*
 * Checks over HTTP how a reading session posted to `/sessions` moves a book, fills the minutes of
 * each day and earns stamps and badges. Most cases post the same session id more than once, since
 * the first save fixes duration and days while later saves touch only the position. The outcome
 * also depends on the order of times, so tests move the clock between requests to place a pause, a
 * manual entry or the arrival of a session before or after the session's end. Results are read
 * back from the response or from the library, home and recap endpoints.
 */
import { randomUUID } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { beforeEach, expect, test } from 'vitest'
import type { Status } from '@contract/keys'
import type { HomeData, RecapDay, SessionResult, UserBook } from '@contract/records'
import type { SessionDay } from '@contract/sessionDays'
import { works } from '../db/schema'
import { addBook, addWork, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

// Half past midnight on Tuesday lets the Monday evening session arrive late, more than four hours
// after its end at 20:12. The session over midnight would end at 0:45, so its estimated end is
// capped at the time of its first save, 0:30.
beforeEach(async () => {
  setClock('2025-03-11T00:30:00Z')
  ada = await server.reader('ada')
})

/**
 * Fixed ids matter here: posting the same id again is a retry or a correction of one session,
 * while the other id stands for a second session.
 */
const id = '5f1d3c1e-8a55-4b7e-9d7c-0c5a2f6f1a01'
const otherId = '5f1d3c1e-8a55-4b7e-9d7c-0c5a2f6f1a02'
/** Twelve minutes on Monday evening, begun and stopped on page 40. */
const stopped = {
  id, startedAt: '2025-03-10T20:00:00.000Z', durationS: 720, startPage: 40, endPage: 40, localDate: '2025-03-10',
}

/** Begun on Monday at 23:35, stopped on Tuesday at 0:45. */
const overMidnight = {
  ...stopped, startedAt: '2025-03-10T23:35:00.000Z', durationS: 70 * 60, localDate: '2025-03-11',
  earlier: { localDate: '2025-03-10', durationS: 25 * 60 },
}

/**
 * The percentage has to agree with the pages, 40 of 200 being 20 percent, because the tests
 * compare both after a save.
 */
const newBook = (status: Status = 'reading') =>
  addBook(server.db, ada, { status, progressPage: 40, pageCount: 200, percent: 20 })

const minutesOn = async (date: string) => (await ada.get<HomeData>(`/home?date=${date}`)).today.minutes

/**
 * `save` is the number that orders the saves of one session. `earlier` takes one day or several,
 * as a session may cross more than one midnight.
 */
type Save = Partial<typeof stopped> & { save?: number, earlier?: SessionDay | SessionDay[] }

// Monday defaults to 12 minutes, the length of `stopped`, and the other days to 0. The session
// over midnight has 4200 seconds, of which 1500 fall on Monday, so 25 and 45 minutes are expected.
// A part of under a minute joins the neighbouring day: 1559 seconds with 1500 before midnight
// leave 59, and Monday gets them all, shown as 26 minutes. A timer of 180,000 seconds is cut to
// one day, 1440 minutes. A save numbered 1 after number 3 is ignored, so page 56 stays.
test.each<[string, Save[], { page: number, sunday?: number, monday?: number, tuesday?: number }]>([
  ['a session without a new page', [{}], { page: 40 }],
  ['a session whose page is saved later', [{}, { endPage: 56 }], { page: 56 }],
  ['a save that is retried', [{ endPage: 56 }, { endPage: 56 }], { page: 56 }],
  ['a page that is changed and changed back', [{}, { endPage: 56 }, { endPage: 40 }], { page: 40 }],
  ['a page that is reset to the first one', [{}, { endPage: 56 }, {}], { page: 40 }],
  ['an older save that arrives after a newer one', [{ endPage: 56, save: 3 }, { save: 1 }], { page: 56 }],
  ['a page that is saved after midnight', [{}, { endPage: 56, localDate: '2025-03-11' }], { page: 56 }],
  ['a session that is saved again with an earlier date', [{ localDate: '2025-03-11' }, {}], { page: 40, monday: 0, tuesday: 12 }],
  ['two sessions', [{ endPage: 50 }, { id: otherId, startPage: 50, endPage: 60, startedAt: '2025-03-10T21:00:00.000Z' }], { page: 60, monday: 24 }],
  ['an earlier session that arrives after a later one', [{ id: otherId, endPage: 60, startedAt: '2025-03-10T21:00:00.000Z' }, { endPage: 50 }], { page: 60, monday: 24 }],
  ['a timer that ran for two days', [{ durationS: 180_000 }], { page: 40, monday: 1440 }],
  ['a session over midnight', [overMidnight, { ...overMidnight, endPage: 56 }], { page: 56, monday: 25, tuesday: 45 }],
  ['a session that is first saved without its earlier day', [{ ...overMidnight, earlier: undefined }, overMidnight], { page: 40, monday: 0, tuesday: 70 }],
  ['a session with less than a minute after midnight', [{ ...overMidnight, durationS: 25 * 60 + 59 }], { page: 40, monday: 26 }],
  ['a session with less than a minute before midnight', [{ ...overMidnight, earlier: { localDate: '2025-03-10', durationS: 59 } }], { page: 40, monday: 0, tuesday: 70 }],
  ['a session over three days', [{ ...overMidnight, earlier: [{ localDate: '2025-03-09', durationS: 600 }, overMidnight.earlier] }], { page: 40, sunday: 10, monday: 25, tuesday: 35 }],
  ['a flight west, from Tuesday back into Monday', [{ ...overMidnight, localDate: '2025-03-10', earlier: { localDate: '2025-03-11', durationS: 600 } }], { page: 40, monday: 70 }],
])('stores the latest page and the minutes of each day for %s', async (_, saves, { page, sunday = 0, monday = 12, tuesday = 0 }) => {
  const userBookId = await newBook()
  // The saves must run one after another, as their order is what is tested. A field that a save
  // leaves out falls back to `stopped`, so an empty save sends page 40 again and can undo page 56.
  for (const save of saves) await ada.post<SessionResult>('/sessions', { ...stopped, ...save, userBookId })

  const book = await ada.get<UserBook>(`/library/${userBookId}`)
  const days = await Promise.all(['2025-03-09', '2025-03-10', '2025-03-11'].map(minutesOn))
  expect(days).toEqual([sunday, monday, tuesday])
  // With 200 pages, the percentage is half the page number. The book's total must equal the sum of
  // the days, which would fail if a retry added its minutes again.
  expect([book.progressPage, book.percent, book.minutesTotal]).toEqual([page, page / 2, sunday + monday + tuesday])
})

// The first save already creates both log entries, and the second only adds page 70. The book
// starts on Monday because the status change uses the earliest day of the session. Its pace is
// 4200 seconds over 70 pages, or 60 seconds per page.
test('a session over midnight earns a stamp on both days and counts as one session', async () => {
  const userBookId = await newBook('tbr')
  await ada.post('/sessions', { ...overMidnight, userBookId })
  const result = await ada.post<SessionResult>('/sessions', { ...overMidnight, userBookId, endPage: 70 })
  expect(result.today).toMatchObject({ date: '2025-03-11', minutes: 45, stamped: true, currentStreak: 2 })
  expect(result.session).toMatchObject({ durationS: 70 * 60, localDate: '2025-03-11' })
  expect(result.userBook).toMatchObject({ startedOn: '2025-03-10', minutesTotal: 70, secondsPerPage: 60 })

  const { week } = await ada.get<HomeData>('/home?date=2025-03-11')
  expect(week.slice(0, 3).map(({ state }) => state)).toEqual(['stamp', 'stamp', 'future'])
  const recapOf = async (period: string) => {
    const { sessions, pages } = await ada.get<RecapDay>(`/recap?${period}&today=2025-03-11`)
    return [sessions, pages]
  }
  // Monday's entry carries time but no final position, so its pages are 0. The position is stored
  // with the last day, which gets all 70.
  expect(await recapOf('date=2025-03-10')).toEqual([1, 0])
  expect(await recapOf('date=2025-03-11')).toEqual([1, 70])
  // Both days have a log entry, yet a period that covers them must count one session, not two.
  expect(await recapOf('from=2025-03-10&date=2025-03-11')).toEqual([1, 70])
})

test('saving a session returns the session, the book and the day with its stamp', async () => {
  // The stamp needs 10 minutes here while the daily goal is 20. The 12 minutes read are enough for
  // the stamp, and `minutesLeft` is 0 although the goal isn't reached.
  await ada.patch('/streak', { threshold: 'min10', today: '2025-03-10' })
  const userBookId = await newBook()
  const result = await ada.post<SessionResult>('/sessions', { ...stopped, endPage: 48, userBookId })
  expect(result.session).toEqual({ ...stopped, endPage: 48, userBookId })
  expect(result.userBook).toMatchObject({ progressPage: 48, percent: 24, lastReadAt: '2025-03-10T20:12:00.000Z' })
  expect(result.today).toEqual({
    date: '2025-03-10', minutes: 12, goalMinutes: 20, minutesLeft: 0, stampMinutes: 10, stamped: true, currentStreak: 1,
  })
})

// A finished book keeps its page, as the new position is only remembered for reopening. A book
// given up before the session ended isn't moved either, so both stay on page 40.
test.each<[Status, Status, number]>([
  ['tbr', 'reading', 56], ['paused', 'reading', 56], ['read', 'read', 40], ['dnf', 'dnf', 40],
])('after a session with a %s book, its status is %s and its page %i', async (before, status, progressPage) => {
  // The book is added an hour before the session begins. A pause that came after the session's end
  // would not be lifted by it.
  setClock('2025-03-10T19:00:00Z')
  const userBookId = await newBook(before)
  setClock('2025-03-11T00:30:00Z')
  const { userBook } = await ada.post<SessionResult>('/sessions', { ...stopped, endPage: 56, userBookId })
  expect(userBook).toMatchObject({ status, progressPage })
})

test('a session that is sent at once resumes a paused book even if the device’s clock is slow', async () => {
  setClock('2025-03-10T20:15:00Z')
  const userBookId = await newBook('paused')
  setClock('2025-03-10T20:20:00Z')
  // By the device's times, the session ended at 20:12, before the pause at 20:15. An age of 0 says
  // that it ended just now, at 20:20, so it counts as reading after the pause.
  const { userBook } = await ada.post<SessionResult>('/sessions', { ...stopped, ageMs: 0, userBookId })
  expect(userBook).toMatchObject({ status: 'reading' })
})

// The session from 20:00 ends at 20:12, before the mark, so it moves the book to page 60 but
// leaves its status. The one from 22:00 ends after it: it resumes a paused book on page 80, but
// neither reopens nor moves a book that was given up. The order of arrival must make no
// difference.
test.each<[string, Status, Status, number]>([
  ['20:00', 'paused', 'paused', 60],
  ['20:00, 22:00', 'paused', 'reading', 80],
  ['22:00, 20:00', 'paused', 'reading', 80],
  ['20:00', 'dnf', 'dnf', 60],
  ['20:00, 22:00', 'dnf', 'dnf', 60],
  ['22:00, 20:00', 'dnf', 'dnf', 60],
])('late sessions from %s leave a book that was marked as %s at 21:00 as %s on page %i', async (times, marked, status, progressPage) => {
  const userBookId = await newBook()
  setClock('2025-03-10T21:00:00Z')
  await ada.patch(`/library/${userBookId}`, { status: marked, localDate: '2025-03-10' })
  // Both sessions have to arrive after 22:12. An earlier arrival would cap the end of the second
  // one at the time of its first save.
  setClock('2025-03-11T00:30:00Z')
  for (const time of times.split(', ')) {
    const session = { ...stopped, id: randomUUID(), startedAt: `2025-03-10T${time}:00.000Z`, userBookId }
    await ada.post('/sessions', session)
    // The page comes with a second save, as when the reader enters it after stopping the timer.
    // This also covers the path that updates a saved session.
    await ada.post('/sessions', { ...session, endPage: time === '20:00' ? 60 : 80 })
  }
  expect(await ada.get(`/library/${userBookId}`)).toMatchObject({ status, progressPage })
})

// Badges are looked up by session id, so a retry gets the same list even though nothing is newly
// earned. Another session of the same kind gets an empty list, because the reader already has both
// badges.
test('retrying a save returns the badges of the first save again', async () => {
  const userBookId = await newBook()
  const marathon = {
    ...overMidnight, userBookId, startedAt: '2025-03-10T05:00:00.000Z', durationS: 3 * 3600,
  }
  const badges = async (id: string) => {
    const { newBadges } = await ada.post<SessionResult>('/sessions', { ...marathon, id })
    return newBadges.map(badge => badge.key).sort()
  }
  expect(await badges(id)).toEqual(['early_bird', 'marathon'])
  expect(await badges(id)).toEqual(['early_bird', 'marathon'])
  expect(await badges(otherId)).toEqual([])
})

test.each([
  ['the last page of a session doesn’t replace a later page entered since', 90, 90],
  ['the last page of a session replaces an earlier page entered since', 45, 50],
])('%s', async (_, earlierPage, expectedPage) => {
  const userBookId = await newBook()
  await ada.post('/sessions', { ...stopped, userBookId })
  // This entry is made at 0:30 on Tuesday, after the session's end but before its page is added.
  // Page 90 is beyond the session's 50 and stays, while 45 gives way to it.
  await ada.post(`/library/${userBookId}/progress`, { page: earlierPage, minutes: 0, localDate: '2025-03-11' })
  const { userBook } = await ada.post<SessionResult>('/sessions', { ...stopped, endPage: 50, userBookId })
  expect(userBook.progressPage).toBe(expectedPage)
  // A session that ended on Monday must not move the time of the last reading back behind the
  // manual entry.
  const late = await ada.post<SessionResult>('/sessions', { ...stopped, id: otherId, userBookId })
  expect(late.userBook.lastReadAt).toBe('2025-03-11T00:30:00.000Z')
})

// Start plus duration gives 13:45 UTC on Monday, but the last day is Tuesday, so the end is at
// least Tuesday's midnight for the reader. In UTC that is 0:00, after the entry of page 90 at
// 20:00, so page 56 wins. In Sydney midnight was at 13:00 UTC, so the end stays 13:45 and page 90
// remains. In New York it would be 4:00 UTC, which is later than the save at 0:30 and is cut to
// that.
test.each([
  ['even if it was paused overnight', 'UTC', '2025-03-12', [56, '2025-03-11T00:00:00.000Z']],
  ['which begins at midnight in the reader’s time zone', 'Australia/Sydney', '2025-03-12', [90, '2025-03-10T20:00:00.000Z']],
  ['but never after it was saved', 'America/New_York', '2025-03-11', [56, '2025-03-11T00:30:00.000Z']],
])('a session over midnight ends on its last day, %s', async (_, timeZone, sentOn, expected) => {
  await ada.put('/me/time-zone', { timeZone })
  const userBookId = await newBook()
  setClock('2025-03-10T20:00:00Z')
  await ada.post(`/library/${userBookId}/progress`, { page: 90, minutes: 0, localDate: '2025-03-10' })
  setClock(`${sentOn}T00:30:00Z`)
  const session = { ...overMidnight, startedAt: '2025-03-10T12:35:00.000Z', endPage: 56, userBookId }
  const { userBook } = await ada.post<SessionResult>('/sessions', session)
  expect([userBook.progressPage, userBook.lastReadAt]).toEqual(expected)
})

test.each([
  ['months later', '2024-11-02', '2024-11-02'], ['from a device whose clock is days ahead', '2025-03-19', '2025-03-10'],
  ['from a time zone that is a day ahead', '2025-03-12', '2025-03-12'],
])('accepts a session that arrives %s', async (_, localDate, day) => {
  // In New York it is still 20:30 on 10 March. A session dated 19 March is therefore stored on the
  // 10th, while 12 March is accepted as sent.
  await ada.put('/me/time-zone', { timeZone: 'America/New_York' })
  const session = { ...stopped, startedAt: `${localDate}T12:00:00.000Z`, localDate, userBookId: await newBook() }
  const result = await ada.post<SessionResult>('/sessions', session)
  expect([result.session.localDate, result.today.date, await minutesOn(day)]).toEqual([day, day, 12])
})

test('a late session updates the percentage of a book without pages unless the reader has changed it since', async () => {
  // With this threshold, progress alone can earn a stamp, which the last check needs because the
  // entries on Tuesday have 0 minutes.
  await ada.patch('/streak', { threshold: 'page', today: '2025-03-10' })
  const userBookId = await addBook(server.db, ada, { status: 'reading', format: 'audio', percent: 30 })
  const save = async (percent?: number, change = {}) => {
    const { userBook } = await ada.post<SessionResult>('/sessions', {
      ...stopped, startPage: 0, endPage: 0, percent, userBookId, ...change,
    })
    return userBook.percent
  }
  const logPercent = (percent: number) =>
    ada.post(`/library/${userBookId}/progress`, { page: 0, percent, minutes: 0, localDate: '2025-03-11' })
  // The awaits in the array run in order: a save without a percentage leaves 30, the next sets 85,
  // and its retry changes nothing.
  expect([await save(), await save(85), await save(85)]).toEqual([30, 85, 85])
  await logPercent(35)
  // The session already holds 85, so this save brings no new position and the reader's 35 stays.
  expect(await save(85), 'a retry doesn’t overwrite a correction').toBe(35)
  await logPercent(40)
  expect(await save(38, { id: otherId }), 'a late session doesn’t overwrite a higher percentage').toBe(40)
  expect((await ada.get<HomeData>('/home?date=2025-03-11')).today, 'a higher percentage earns a stamp').toMatchObject({ minutes: 0, stamped: true })
})

test('a percentage becomes a page once the page count is known, even if devices go on sending percentages', async () => {
  const workId = await addWork(server.db, 'The Long Listen', { pages: null })
  const userBookId = await addBook(server.db, ada, { workId, status: 'reading', format: 'audio' })
  const listen = async (percent: number, minutes: number) => {
    const progress = { page: 0, percent, minutes, localDate: '2025-03-11' }
    return (await ada.post<SessionResult>(`/library/${userBookId}/progress`, progress)).userBook.progressPage
  }
  await listen(40, 30)
  // The page count is set on the work itself, not by a request of the reader. The stored 40
  // percent must still turn into page 80 of 200.
  await server.db.update(works).set({ pages: 200 }).where(eq(works.id, workId))
  expect(await ada.get(`/library/${userBookId}`)).toMatchObject({ progressPage: 80, percent: 40 })
  expect([await listen(40, 10), await listen(45, 0)]).toEqual([80, 90])
  const { userBook } = await ada.post<SessionResult>('/sessions', {
    ...stopped, startPage: 0, endPage: 0, percent: 50, userBookId, localDate: '2025-03-11',
  })
  expect(userBook).toMatchObject({ progressPage: 100, percent: 50 })
  // The recap counts from the start to page 100, so the part that was first known only as a
  // percentage isn't lost.
  expect(await ada.get('/recap?date=2025-03-11&today=2025-03-11')).toMatchObject({ pages: 100 })
})

test.each([
  ['once the page count is known', 300, { progressPage: 100, percent: 33 }],
  ['while the page count is unknown', null, { progressPage: 100, percent: 0 }],
])('a page replaces the percentage of a session %s', async (_, pageCount, expected) => {
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  const session = { ...stopped, startPage: 0, endPage: 0, userBookId }
  await ada.post('/sessions', { ...session, percent: 80 })
  // The 80 percent become page 240 of 300 here. The session's page 100 still replaces it although
  // it is lower, since it corrects the same session, and gives 33 percent.
  if (pageCount) await ada.patch(`/library/${userBookId}`, { pageCount, localDate: '2025-03-11' })
  const { userBook } = await ada.post<SessionResult>('/sessions', { ...session, endPage: 100 })
  expect(userBook).toMatchObject(expected)
})

// Without a page count, a page and a percentage exclude each other, so the session's position
// first displaces the typed one. Resetting it to 0 must bring back the entry from 19:00 instead of
// leaving the book at the start.
test.each([
  ['page', { page: 80 }, { percent: 70 }, { percent: 0 }, { progressPage: 80, percent: 0 }],
  ['percentage', { percent: 70 }, { endPage: 200 }, { endPage: 0 }, { progressPage: 0, percent: 70 }],
])('resetting the position of a session restores the earlier %s of a book without a page count', async (_, typed, save, reset, expected) => {
  setClock('2025-03-10T19:00:00Z')
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  await ada.post(`/library/${userBookId}/progress`, { ...typed, minutes: 0, localDate: '2025-03-10' })
  setClock('2025-03-11T00:30:00Z')
  const session = { ...stopped, startPage: 0, endPage: 0, userBookId }
  await ada.post('/sessions', { ...session, ...save })
  expect((await ada.post<SessionResult>('/sessions', { ...session, ...reset })).userBook).toMatchObject(expected)
})

test.each([
  ['keeps a later percentage if a session with a page arrives late', false, { progressPage: 0, percent: 70 }],
  ['replaces a later percentage if the reader adds a page to a saved session', true, { progressPage: 200, percent: 0 }],
])('a book without a page count %s', async (_, isSavedBefore, expected) => {
  setClock('2025-03-10T21:00:00Z')
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  const session = { ...stopped, startPage: 0, endPage: 0, userBookId }
  // This save makes the only difference between the two cases. With it, page 200 is an addition to
  // a known session and counts as newer than the 70 percent. Without it, the session is placed at
  // its end, 20:12, before the percentage from 21:00.
  if (isSavedBefore) await ada.post('/sessions', session)
  await ada.post(`/library/${userBookId}/progress`, { percent: 70, minutes: 0, localDate: '2025-03-10' })
  setClock('2025-03-10T22:00:00Z')
  expect((await ada.post<SessionResult>('/sessions', { ...session, endPage: 200 })).userBook).toMatchObject(expected)
})

test('a page entered after a percentage replaces it if both were entered offline less than a minute ago', async () => {
  setClock('2025-03-10T20:12:30Z')
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  // An age of 45 seconds puts the percentage at 20:11:45, just before the session's end at
  // 20:12:00. Judged by its arrival at 20:12:30, it would wrongly count as the later entry.
  await ada.post(`/library/${userBookId}/progress`, { percent: 30, minutes: 0, localDate: '2025-03-10', ageMs: 45_000 })
  const { userBook } = await ada.post<SessionResult>('/sessions', { ...stopped, startPage: 0, endPage: 77, userBookId })
  expect(userBook).toMatchObject({ progressPage: 77, percent: 0 })
})

test('refuses to save a session again for another reader or another book', async () => {
  const userBookId = await newBook()
  await ada.post('/sessions', { ...stopped, userBookId })
  const eve = await server.reader('eve')
  const evesBook = await addBook(server.db, eve, { status: 'reading' })
  const refusal = (who: TestReader, change: object) => who.errorCode('POST', '/sessions', { ...stopped, userBookId, ...change })
  expect(await refusal(eve, {})).toBe('not_found')
  // Eve owns this book, so the check of the book passes. The save is refused because the stored
  // session belongs to a different book, which is also what stops Ada's save for her other book.
  expect(await refusal(eve, { userBookId: evesBook })).toBe('not_found')
  expect(await refusal(ada, { userBookId: await addBook(server.db, ada, { title: 'Another' }) })).toBe('not_found')
})

test('counts each session\'s minutes only once if its saves arrive together', async () => {
  await ada.patch('/streak', { threshold: 'min20', today: '2025-03-10' })
  const userBookId = await newBook()
  const save = (change: Save) => ada.post<SessionResult>('/sessions', { ...stopped, ...change, userBookId })
  // The library lock makes these five saves run one after another, so the later saves of an id
  // find the stored session and add no time. Two sessions of 12 minutes give 24, not 60, and only
  // together do they reach the 20 minutes for the stamp.
  await Promise.all([save({}), save({ endPage: 50 }), save({}), save({ id: otherId }), save({ id: otherId })])
  expect((await ada.get<HomeData>('/home?date=2025-03-10')).today).toMatchObject({ minutes: 24, stamped: true })
})
