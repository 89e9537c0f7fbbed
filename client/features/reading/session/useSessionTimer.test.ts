// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { CurrentUser } from '@contract/records'
import { rememberReader } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { useSessionTimer } from './useSessionTimer'

beforeEach(() => {
  localStorage.clear()
  // The month counts from 0, so this is 7 March, 21:00 local time. Advancing the timers moves both
  // the date and the steady clock, whereas `setSystemTime` changes only the date.
  vi.useFakeTimers({ now: new Date(2025, 2, 7, 21) })
})
afterEach(() => { vi.useRealTimers() })

/** Creates the timer as a newly loaded session page does. */
function openTimer(reader: string | null = 'mara') {
  // A fresh Pinia drops what the stores hold, as a reload would, while `localStorage` survives. A
  // second call therefore finds the stored session.
  setActivePinia(createPinia())
  useAuthStore().me = reader ? { id: reader } as CurrentUser : null
  const scope = effectScope()
  const timer = scope.run(() => useSessionTimer('emma'))
  if (!timer) throw new Error('no timer')
  return { ...timer, close: () => scope.stop() }
}

test('keeps counting while the app is closed, but not during a pause', () => {
  const timer = openTimer()
  timer.start(12)
  vi.advanceTimersByTime(5_000)
  expect(timer.elapsedMs.value).toBe(5_000)
  timer.close()
  vi.advanceTimersByTime(60_000)

  const reopened = openTimer()
  // Page 99 would show up as the start page if this began a new session.
  reopened.start(99)
  expect(reopened.state.value?.startPage, 'an open session keeps its start page').toBe(12)
  vi.advanceTimersByTime(1_250)
  reopened.toggle()
  // 5,000 + 60,000 + 1,250 ms. The last 250 ms count although no interval tick has covered them,
  // because `toggle` updates the time itself.
  expect(reopened.elapsedMs.value).toBe(66_250)
  vi.advanceTimersByTime(9_000)
  expect(reopened.elapsedMs.value).toBe(66_250)

  const stopped = reopened.stop()
  expect(reopened.stop()?.sessionId).toBe(stopped?.sessionId)
  reopened.close()

  const next = openTimer()
  next.start(30)
  expect(next.state.value).toMatchObject({ startPage: 30, accumulatedMs: 0, stoppedAt: null })
  next.clear()
  expect(localStorage).toHaveLength(0)
})

test('keeps the elapsed time if the device\'s clock is set back, and moves the start of the session', () => {
  const timer = openTimer()
  timer.start(12)
  vi.advanceTimersByTime(600_000)
  // Sets the clock back from 21:10 to 19:00, with 10 minutes read so far.
  vi.setSystemTime(new Date(2025, 2, 7, 19))
  vi.advanceTimersByTime(60_000)
  expect(timer.elapsedMs.value).toBe(660_000)
  // The first tick after the change moves the start to 10 minutes before the new time: 19:00
  // becomes 18:50.
  expect(timer.state.value?.startedAt).toBe(new Date(2025, 2, 7, 18, 50).toISOString())
  timer.close()

  // The stored start is now in the future, and a reopened page has no earlier steady clock to
  // compare with, so counting begins at zero.
  vi.setSystemTime(new Date(2025, 2, 6))
  const reopened = openTimer()
  reopened.start(12)
  vi.advanceTimersByTime(3_000)
  expect(reopened.elapsedMs.value, 'the elapsed time is unknown if the clock was set back while the app was closed').toBe(3_000)
})

test.each([
  ['in another window', new StorageEvent('storage', { key: 'ruvo.session.emma' })],
  ['on a later page before the reader went back to this one', Object.assign(new Event('pageshow'), { persisted: true })],
])('doesn\'t count a session twice if it was stopped %s', (_, event) => {
  const thisWindow = openTimer()
  thisWindow.start(12)
  vi.advanceTimersByTime(60_000)
  // Loads the same open session from the storage, so both timers now hold a copy of it.
  const otherWindow = openTimer()
  otherWindow.start(12)
  const stopped = otherWindow.stop()
  // Until this event, `thisWindow` still holds the running state. The event makes it load the
  // stopped one.
  window.dispatchEvent(event)
  expect(thisWindow.stop()?.sessionId).toBe(stopped?.sessionId)
})

test('doesn\'t restart a session that another window stopped while this one was opening', () => {
  const otherWindow = openTimer()
  otherWindow.start(12)
  const thisWindow = openTimer()
  const stopped = otherWindow.stop()
  // This timer loaded the session while it was open and got no storage event. Saving its old copy
  // here would overwrite the stopped session.
  thisWindow.start(12)
  expect(openTimer().state.value).toEqual(stopped)
})

test('doesn\'t show one reader\'s session to the next reader of the device', () => {
  const timer = openTimer()
  timer.start(12)
  timer.close()
  expect(openTimer('jonas').state.value).toBeNull()
  // The session was only hidden from the other reader, not deleted, so its owner finds it running.
  expect(openTimer().running.value).toBe(true)
})

test('continues the last reader\'s session while the launch screen hides the page', () => {
  rememberReader('mara')
  const timer = openTimer()
  timer.start(12)
  timer.close()
  vi.advanceTimersByTime(1_500_000)
  // Without a signed-in reader, the timer falls back to the remembered one.
  const timerWhileLaunching = openTimer(null)
  timerWhileLaunching.start(12)
  expect(timerWhileLaunching.elapsedMs.value).toBe(1_500_000)
  timerWhileLaunching.close()
  // The 25 minutes remain once the reader is known, so the start during the launch didn't replace
  // the session.
  expect(openTimer().elapsedMs.value).toBe(1_500_000)
})
