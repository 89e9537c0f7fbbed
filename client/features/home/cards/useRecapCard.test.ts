// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import type { RecapDay, TodayStatus } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { useRecapCard } from './useRecapCard'

const friday = '2025-03-07'
const monday = '2025-03-03'
/**
 * An empty `from` adds no parameter, so `address()` is the request for the day alone and
 * `address(monday)` the one for the week up to Friday.
 */
const address = (from = '') => `GET /recap?date=${friday}&today=${friday}${from && `&from=${from}`}`
const recapOf = (from: string, minutes: number) => ({ date: friday, from, minutes }) as RecapDay

/**
 * The store and the fake server are set up first, because `useRecapCard` sends its first request
 * as soon as it runs. `today` is reactive so that a test can trigger another load by changing its
 * minutes.
 */
function openCard() {
  setActivePinia(createPinia())
  const server = fakeServer()
  const today = reactive({ date: friday, minutes: 5 } as TodayStatus)
  const card = effectScope().run(() => useRecapCard(() => today))
  if (!card) throw new Error('no scope')
  // The watcher calls `load` only after the tick, so the request for the new period exists once
  // this promise has resolved.
  const choose = (period: typeof card.period.value) => { card.period.value = period; return nextTick() }
  return { server, today, ...card, choose }
}

test('ignores a failed request for a period that is no longer shown', async () => {
  const { server, period, recap, hidden, choose } = openCard()
  server.call(address()).answer(recapOf(friday, 5))
  await choose('week')
  const week = server.call(address(monday))
  await choose('month')
  // The month's request has started by now, so `load` returns from its catch block before it can
  // change the period.
  week.refuse('internal', 500)
  server.call(address('2025-03-01')).answer(recapOf('2025-03-01', 300))
  await flushPromises()
  expect([period.value, recap.value?.minutes, hidden.value]).toEqual(['month', 300, false])

  // An older server ignores the period and returns the day's recap, which is logged as an error.
  vi.spyOn(console, 'error').mockReturnValue()
  await choose('week')
  server.call(address(monday)).answer(recapOf(friday, 5))
  await flushPromises()
  // Monday differs from the current day, so `load` falls back to today instead of hiding the card.
  // Today's 5 minutes are still in the store from the first answer.
  expect([period.value, recap.value?.minutes, hidden.value]).toEqual(['today', 5, false])
})

test('loads the recap again after more reading, and ignores the earlier response', async () => {
  const { server, today, recap, hidden } = openCard()
  const first = server.call(address())
  today.minutes = 20
  await nextTick()
  server.call(address()).answer(recapOf(friday, 20))
  await flushPromises()
  first.answer(recapOf(friday, 5))
  await flushPromises()
  expect([recap.value?.minutes, hidden.value]).toEqual([20, false])
})

test('includes minutes that were read without a connection', async () => {
  const { server, today, recap } = openCard()
  server.call(address()).answer(recapOf(friday, 5))
  await flushPromises()
  today.minutes = 20
  await nextTick()
  // The recap of 5 minutes stays loaded after this failure, and `withMinutesToday` raises it to
  // the 20 of the status.
  server.call(address()).dropConnection()
  await flushPromises()
  expect(recap.value?.minutes).toBe(20)
})

test('hides the card while no recap can be loaded', async () => {
  const { server, today, hidden } = openCard()
  // Nothing is loaded yet and the period is already today, so there is nothing to fall back to.
  server.call(address()).dropConnection()
  await flushPromises()
  expect(hidden.value).toBe(true)
  today.minutes = 6
  await nextTick()
  server.call(address()).answer(recapOf(friday, 6))
  await flushPromises()
  expect(hidden.value).toBe(false)
})
