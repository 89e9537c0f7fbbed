// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import type { CurrentUser, DayStamp, StampMonth } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { addDays, dayKey } from '@/utils/dates/days'
import { useNewStamp } from './useNewStamp'
import { useStampMonth } from './useStampMonth'

const today = dayKey()
const cardOf = (stampsInMonth: number) => ({ days: [], stampsInMonth }) as unknown as StampMonth
/**
 * Must match the request exactly, including today's date.
 */
const callOf = (month: string) => `GET /stamps?month=${month}&today=${today}`

/**
 * Runs a composable in an effect scope, as a component would. `run` can return undefined by its
 * type, so the check narrows the result.
 */
function inScope<Result>(use: () => Result): Result {
  const result = effectScope().run(use)
  if (!result) throw new Error('There is no scope.')
  return result
}

beforeEach(() => {
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara', settings: {} } as CurrentUser
})
// `useNewStamp` remembers the last stamp in local storage, which would otherwise carry over to the
// next test.
afterEach(() => localStorage.clear())

test('a late response or error for the previous month is ignored', async () => {
  const server = fakeServer()
  const month = ref('2025-02')
  const { card, failed } = inScope(() => useStampMonth(() => month.value))
  // The request for February is already under way, because the month is watched immediately.
  month.value = '2025-03'
  await flushPromises()
  server.call(callOf('2025-03')).answer(cardOf(3))
  await flushPromises()
  // February fails after March has been answered. It is no longer the shown month, so the card of
  // March stays and no toast appears.
  server.call(callOf('2025-02')).refuse('internal', 500)
  await flushPromises()
  expect([card.value?.stampsInMonth, failed.value, useUiStore().toasts]).toEqual([3, false, []])

  month.value = '2025-04'
  await flushPromises()
  // April is still shown and has no cached card, so this time the error counts and gives one
  // toast.
  server.call(callOf('2025-04')).refuse('internal', 500)
  await flushPromises()
  expect([card.value, failed.value, useUiStore().toasts.length]).toEqual([null, true, 1])
})

test('the animation of a new stamp plays once for each reader, and never for an old stamp', async () => {
  const stamped = (day: string): DayStamp => ({ date: day, minutes: 20, state: 'stamp', kind: 'winter' })
  // Each call sets up the composable anew, like opening the page again. What it remembers between
  // calls comes from local storage.
  const newStamp = (...days: string[]) => inScope(() => useNewStamp(() => days.map(stamped))).value

  const yesterday = addDays(today, -1)
  // Two days ago is too old, but yesterday still counts. Today is later than the stored yesterday
  // and plays too, and the repeated call finds today already stored.
  expect(newStamp(addDays(today, -2))).toBeUndefined()
  expect(newStamp(yesterday)).toBe(yesterday)
  expect(newStamp(yesterday, today)).toBe(today)
  expect(newStamp(yesterday, today)).toBeUndefined()

  // The stored stamp belongs to mara, so today's stamp is new again for ben.
  useAuthStore().me = { id: 'ben', settings: {} } as CurrentUser
  const days = ref([stamped(today)])
  const seen = inScope(() => useNewStamp(() => days.value))
  expect(seen.value).toBe(today)
  // Another month clears the stamp. On the way back today is already stored, so it stays cleared.
  // Each step waits a tick for the watcher to run.
  for (const shown of [[stamped('2025-01-01')], [stamped(today)]]) {
    days.value = shown
    await nextTick()
  }
  expect(seen.value).toBeUndefined()
})
