// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, defineStore, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiError, onlineAgain } from '@/core/api'
import { useAutoRefetch } from './autoRefetch'
import { refetchNeeded } from './events'
import { serverRecord, serverRecords } from './serverRecord'
import { useUiStore } from './ui'

enableAutoUnmount(afterEach)
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => { vi.useRealTimers() })

/**
 * Runs `setup` inside a component, since `autoRefetchOnPage()` only acts during a page's setup.
 * The result is dropped, because Vue would take a returned function as the render function.
 */
const open = (setup: () => unknown) => mount({ setup() { setup() }, render: () => null })

test('refetches at midnight, when the reader or connection returns, and after changes elsewhere', async () => {
  vi.useFakeTimers({ now: new Date(2026, 1, 28, 23, 59) })
  const load = vi.fn()
  open(() => useAutoRefetch(load))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(load).toHaveBeenCalledTimes(1)
  document.dispatchEvent(new Event('visibilitychange'))
  await nextTick()
  expect(load).toHaveBeenCalledTimes(2)

  const ui = useUiStore()
  // Going offline must not load anything, because the watcher checks `ui.online`. Only the return
  // adds a call, from two to three.
  for (const online of [false, true]) {
    ui.online = online
    await nextTick()
  }
  expect(load).toHaveBeenCalledTimes(3)

  // Errors of background refetches aren't shown.
  load.mockRejectedValue(new ApiError(500, 'internal'))
  await refetchNeeded.trigger()
  await vi.advanceTimersByTimeAsync(0)
  expect([load.mock.calls.length, ui.toasts]).toEqual([4, []])
})

test('delays between refetches grow while one request keeps failing, until the device is online again', async () => {
  // A new part of the day, such as noon, would cause another refetch.
  vi.useFakeTimers({ now: new Date(2026, 1, 28, 9) })
  const ui = useUiStore()
  const startedAt = Date.now()
  const loadTimes: number[] = []
  let isReachable = false
  open(() => useAutoRefetch(() => {
    loadTimes.push((Date.now() - startedAt) / 1000)
    if (isReachable) return
    ui.online = false
    setTimeout(() => { ui.online = true }, 5000) // Other requests succeed.
  }))
  ui.online = false
  await nextTick()
  ui.online = true
  await vi.advanceTimersByTimeAsync(98_000)
  // The device is back online 5 seconds after each load, but the next load still waits for its
  // delay. The gaps are 10, 20, 30 and 30 seconds.
  expect(loadTimes).toEqual([0, 10, 30, 60, 90])

  isReachable = true
  void onlineAgain.trigger()
  await vi.advanceTimersByTimeAsync(60_000)
  // With another gap of 30 seconds, the next load would come at 120. `onlineAgain` causes it at
  // once, at 98.
  expect(loadTimes.slice(5)).toEqual([98])
  for (const online of [false, true]) {
    ui.online = online
    await nextTick()
  }
  // The load at 98 succeeded, so there is no delay left to wait for: 98 + 60 = 158.
  expect(loadTimes.slice(6)).toEqual([158])
})

test('refetches records made on an open page, but not those of stores', async () => {
  const request = () => vi.fn((_?: number) => Promise.resolve({}))
  const [plan, unseen, year, shelf] = [request(), request(), request(), request()]
  // A store's setup runs in an effect scope of its own. It therefore differs from the page's
  // scope, even though the page is what creates the store.
  const useShelf = defineStore('shelf of a page', () => ({ load: serverRecord(shelf).load }))
  const page = open(() => {
    void serverRecord(plan).load()
    serverRecord(unseen)
    const years = serverRecords((of: number) => year(of))
    void years.load(2024)
    void years.load(2025)
    void useShelf().load()
  })
  const counts = () => [plan, unseen, year, shelf].map(request => request.mock.calls.length)
  expect(counts()).toEqual([1, 0, 2, 1])
  await refetchNeeded.trigger()
  await nextTick()
  // `unseen` was never loaded, so it isn't refetched. `year` grows by one instead of two, because
  // only its latest argument is loaded again.
  expect(counts()).toEqual([2, 0, 3, 1])
  expect(year).toHaveBeenLastCalledWith(2025)

  page.unmount()
  await refetchNeeded.trigger()
  await nextTick()
  expect(counts()).toEqual([2, 0, 3, 1])
})
