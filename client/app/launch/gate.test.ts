/*
 * Checks when and with which outcome `waitForLaunch` lets the app open. Sign-in and preloading are
 * replaced by timers or rejections, and fake time makes each opening moment exact. The table
 * covers launches that succeed, while the last test covers failures and how `launchOutcome` tells
 * offline from down.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from '@/core/api'
import { launchOutcome, waitForLaunch } from './gate'

// Starting at 0 makes `Date.now` count like the milliseconds since page load that `waitForLaunch`
// expects.
beforeEach(() => vi.useFakeTimers({ now: 0 }))
afterEach(() => vi.useRealTimers())

const after = (ms: number, answer: unknown = null) => new Promise(resolve => { setTimeout(resolve, ms, answer) })

const browser = 3000
const phone = 8000

// Preloading starts after sign-in, so 50 + 1450 opens at 1500, whereas 50 + 5000 is cut off at
// 3000. A sign-in of 6000 has already passed the deadline, so the app opens at once instead of at
// 6900.
test.each([
  { who: 'a guest', signIn: 50, reader: null, preload: 0, deadline: browser, opens: 400 },
  { who: 'a reader whose books load quickly', signIn: 50, reader: 'emma', preload: 100, deadline: browser, opens: 400 },
  { who: 'a reader whose books take a while', signIn: 50, reader: 'emma', preload: 1450, deadline: browser, opens: 1500 },
  { who: 'a reader whose books take too long', signIn: 50, reader: 'emma', preload: 5000, deadline: browser, opens: 3000 },
  { who: 'the same reader on a phone', signIn: 50, reader: 'emma', preload: 4950, deadline: phone, opens: 5000 },
  { who: 'a reader whose sign-in is very slow', signIn: 6000, reader: 'emma', preload: 900, deadline: browser, opens: 6000 },
])('the app opens for $who after $opens ms', async ({ signIn, reader, preload, deadline, opens }) => {
  const launch = waitForLaunch({
    signIn: () => after(signIn, reader),
    preload: () => after(preload),
    isOnline: () => true,
    now: Date.now,
    deadline,
  }).then(outcome => ({ outcome, at: Date.now() }))
  await vi.runAllTimersAsync()
  expect(await launch).toEqual({ outcome: 'open', at: opens })
})

test('the launch fails only if signing in fails', async () => {
  // At 5000, both the earliest opening time and the deadline are past, so neither wait delays the
  // result.
  const steps = { isOnline: () => true, now: () => 5000, deadline: browser, preload: () => Promise.reject(new ApiError(500, 'internal')) }
  const refused = new ApiError(500, 'unknown')
  expect(await waitForLaunch({ ...steps, signIn: async () => { throw refused } })).toBe('down')

  const launch = waitForLaunch({ ...steps, signIn: async () => 'emma' })
  await vi.runAllTimersAsync()
  expect(await launch).toBe('open')

  // Being offline outweighs the status 500. Below, status 0 counts as offline although `online`
  // defaults to true.
  expect(launchOutcome(refused, false)).toBe('offline')
  expect(launchOutcome(new ApiError(0, 'offline'))).toBe('offline')
})
