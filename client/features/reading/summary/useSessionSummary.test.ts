// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CurrentUser, UserBook } from '@contract/records'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { fakeServer } from '@/testing/fakeServer'
import { newSessionState, pauseSession, resumeSession, stopSession } from '@/utils/reading/readingSession'
import { useSessionSummary } from './useSessionSummary'

const page = { template: '<i />' }

const session = { readerId: 'mara', userBookId: 'emma', startPage: 10 }

beforeEach(() => {
  localStorage.clear()
  // The new Pinia must be active before `useAuthStore` is called, or the reader would be set in
  // the store of the previous test.
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
  // One minute is long enough to be saved and short enough that the reader needn't confirm it, so
  // most tests can save straight away.
  saveSessionState(stopSession(newSessionState(session, Date.now() - 60_000)), 'emma')
})

afterEach(() => { vi.useRealTimers() })

/**
 * Runs the composable in the setup of a mounted component, because it needs a router and a scope
 * for its cleanup. Nothing is unmounted, so a second call within a test reads the stored session
 * anew while the first summary still exists.
 */
function openSummary() {
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: page }] })
  let summary: ReturnType<typeof useSessionSummary> | undefined
  mount(
    { ...page, setup: () => { summary = useSessionSummary('emma') } },
    { global: { plugins: [router] } },
  )
  // `mount` runs the setup synchronously, so the summary is there by now. The check also narrows
  // the type for the callers.
  if (!summary) throw new Error('no summary')
  return summary
}

test('keeps the entered page if the app is closed before the server has received it', async () => {
  const server = fakeServer()
  const before = openSummary()
  before.page.value = 33
  // Not awaited, since the request stays unanswered and the promise would not settle. Flushing the
  // promises is enough to get the request on its way.
  void before.done()
  await flushPromises()

  // A fresh Pinia drops the state of the stores, as a reload does. The page can then only come
  // from the unsent session, because without it `endPage` would fall back to the start page, 10.
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
  const { page, saveAndLoadSummary } = openSummary()
  void saveAndLoadSummary()
  await flushPromises()
  expect([page.value, server.call('POST /sessions').body]).toMatchObject([33, { endPage: 33 }])
})

test('replaces an unsent later page if the reader corrects it back to the first page', async () => {
  const server = fakeServer()
  const { page, saveAndLoadSummary, saveAndFinishBook, done } = openSummary()
  void saveAndLoadSummary()
  const { body, answer } = server.call('POST /sessions')
  answer({ userBook: { id: 'emma', book: { id: 'w1' } }, today: {}, session: body, newBadges: [] })
  await flushPromises()
  page.value = 33
  void saveAndFinishBook()
  await flushPromises()
  // Finishing a book needs a connection, so the action fails here instead of keeping the session
  // for later. `clearTimer` isn't reached, and the reader can still correct the page and save
  // again.
  server.call('POST /sessions').dropConnection()
  await flushPromises()
  // Page 10 is where the session started. If it were skipped as unchanged, the unsent page 33
  // could still reach the server later.
  page.value = 10
  void done()
  await flushPromises()
  expect(server.call('POST /sessions').body).toMatchObject({ endPage: 10 })
})

test('saves nothing after a session of less than a second, so that a later position from another device stays', async () => {
  // Started and stopped at almost the same moment, so `sessionToSave` is null and `done` turns to
  // the position alone. As no page was entered, that sends nothing either.
  saveSessionState(stopSession(newSessionState(session)), 'emma')
  // Page 250 is far beyond the session's start page, so sending the start page would move the
  // reader back.
  useLibraryStore().remember({ id: 'emma', progressPage: 250, book: { id: 'w1' } } as UserBook)
  const server = fakeServer()
  await openSummary().done()
  expect(server.names()).toEqual([])
})

test('doesn\'t remove the next session when the previous one is saved late', async () => {
  const server = fakeServer()
  void openSummary().done()
  await flushPromises()
  const next = newSessionState(session)
  // The next session takes the place of the stopped one while the first save still waits for its
  // answer. `clearTimer` compares the session ids and must leave this one alone.
  saveSessionState(next, 'emma')
  server.call('POST /sessions').answer({ userBook: { id: 'emma' }, today: {}, session: {}, newBadges: [] })
  await flushPromises()
  expect(loadSessionState('emma', 'mara')).toEqual(next)
})

// `finishedOn` is sent only if the session ended yesterday, seen from the moment of finishing, and
// the book was neither finished before nor started today. In the last case, yesterday is
// 2027-01-01 but the session ended on 2026-12-31, so no date is given.
test.each([
  ['session confirmed after midnight', '2027-01-01', { status: 'reading' }, { finishedOn: '2026-12-31' }],
  ['book already finished on another device', '2027-01-01', { status: 'read' }, {}],
  ['book started after the session', '2027-01-01', { status: 'reading', startedOn: '2027-01-01' }, {}],
  ['session more than a day ago', '2027-01-02', { status: 'reading' }, {}],
])('dates a finished book to the day of its last session if possible: %s', async (_, localDate, book, given) => {
  // Only `Date` is faked, since `flushPromises` needs real timers to settle. The session has to be
  // stored again, because the one from `beforeEach` has the real time.
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 50), toFake: ['Date'] })
  saveSessionState(stopSession(newSessionState(session, Date.now() - 60_000)), 'emma')
  const server = fakeServer()
  const { saveAndFinishBook } = openSummary()
  // The clock moves on while the summary is open. The session keeps its own last day, whereas
  // `finishBook` works out yesterday when it runs.
  vi.setSystemTime(new Date(`${localDate}T00:05`))
  void saveAndFinishBook()
  await flushPromises()
  const { body, answer } = server.call('POST /sessions')
  answer({ userBook: { id: 'emma', book: { id: 'w1' }, ...book }, today: {}, session: body, newBadges: [] })
  await flushPromises()
  expect(server.call('PATCH /library/emma').body).toEqual({ status: 'read', localDate, ...given })
  expect(loadSessionState('emma', 'mara'), 'the session stays stored until the book is finished').not.toBeNull()
})

// The first two timers both ran for 10 hours, but only the one that ran through a night gives way
// to the daily goal of 45. The 25 evenings of 61 minutes make 1525 and are kept, because the timer
// was paused each night.
test.each([
  ['overnight', ['2026-12-30T21:00', '2026-12-31T07:00'], 1, 45],
  ['a long day', ['2026-12-31T09:00', '2026-12-31T19:00'], 1, 600],
  ['25 evenings with pauses', ['2026-12-01T20:00', '2026-12-01T21:01'], 25, 1525],
])('suggests the minutes on the timer, unless it was left running overnight: %s', (_, [start = '', end = ''], evenings, minutes) => {
  useAuthStore().me = { id: 'mara', settings: { dailyGoalMinutes: 45 } } as CurrentUser
  // `setDate` carries days beyond the end of the month over into the next one and returns a
  // timestamp.
  const daysAfter = (time: string, days: number) => new Date(time).setDate(new Date(time).getDate() + days)
  let state = newSessionState(session, daysAfter(start, 0))
  for (let day = 0; day < evenings; day++) {
    state = pauseSession(resumeSession(state, daysAfter(start, day)), daysAfter(end, day))
  }
  saveSessionState(stopSession(state), 'emma')
  expect(openSummary().enteredMinutes.value).toBe(minutes)
})

test('suggests the confirmed minutes again if the page is reloaded before the server has saved them', async () => {
  // Hour -5 is seven in the evening of the day before, so ten hours later it is after five in the
  // morning and the timer has run overnight.
  const evening = new Date().setHours(-5)
  saveSessionState(stopSession(newSessionState(session, evening), evening + 10 * 3_600_000), 'emma')
  fakeServer()
  const { enteredMinutes, done } = openSummary()
  enteredMinutes.value = 480
  void done()
  await flushPromises()
  // 480 differs from both the measured 600 minutes and the goal that is suggested after a night.
  // It can only come from the confirmed session that `done` stored, and the goal isn't suggested
  // again because that session is found unsent.
  expect(openSummary().enteredMinutes.value).toBe(480)
})

test('keeps the minutes confirmed in another window, and the next session that was started there', async () => {
  saveSessionState(stopSession(newSessionState(session, Date.now() - 5 * 3_600_000)), 'emma')
  const server = fakeServer()
  const { done } = openSummary()
  const next = newSessionState(session)
  // From here on the timer holds another session id. As the minutes needed confirming and no
  // result is known, `done` takes them as confirmed elsewhere and saves only a position, of which
  // none was entered.
  saveSessionState(next, 'emma')
  await done()
  expect(server.names()).toEqual([])
  expect(loadSessionState('emma', 'mara')).toEqual(next)
})
