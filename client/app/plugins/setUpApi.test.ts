// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { apiRequest } from '@/core/api'
import { useUiStore } from '@/stores/ui'
import { setUpApi } from './setUpApi'

/**
 * Each test must leave this true, since `beforeEach` doesn't reset it.
 */
let reachable = true
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('ruvoConfig', { public: { apiBase: '', build: { expectedContract: 1 } } })
  vi.stubGlobal('fetch', async () => {
    if (!reachable) throw new TypeError('Failed to fetch')
    return Response.json({ contract: 1 })
  })
  setActivePinia(createPinia())
  setUpApi()
})

test('the app is offline from a failed request until the server responds again', async () => {
  const ui = useUiStore()

  await vi.advanceTimersByTimeAsync(0)
  expect(ui.online).toBe(true)

  reachable = false
  apiRequest('/shelves').catch(() => {}) // Not awaited, since timers must run first.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ui.online).toBe(false)

  reachable = true
  // This covers one poll interval. The response to the poll brings the app back online, without a
  // new request from the test.
  await vi.advanceTimersByTimeAsync(5000)
  expect(ui.online).toBe(true)
})

test('responses on an unstable connection don\'t each count as a reconnect', async () => {
  const ui = useUiStore()
  let returns = 0
  // A synchronous watcher sees each change, even if the app goes offline and online again before
  // the next flush.
  watch(() => ui.online, online => { if (online) returns++ }, { flush: 'sync' })
  for (let call = 0; call < 100; call++) {
    reachable = call % 5 > 0
    apiRequest('/shelves').catch(() => {}) // Not awaited, since timers must run first.
    await vi.advanceTimersByTimeAsync(100)
  }
  // The loop lasts 100 × 100 ms = 10 s, and every fifth call fails. With at least 5 s between
  // reconnects, a third one doesn't fit in.
  expect(returns).toBe(2)
})

test('the app is online again within five seconds if a request fails right after a reconnect', async () => {
  const ui = useUiStore()
  const ask = async (isReachable: boolean) => {
    reachable = isReachable
    apiRequest('/shelves').catch(() => {}) // Not awaited, since timers must run first.
    await vi.advanceTimersByTimeAsync(100)
  }
  for (const isReachable of [false, true, false]) await ask(isReachable)
  expect(ui.online).toBe(false)
  // This response comes too soon after the last reconnect, so it only starts a timer for the rest
  // of the 5 s. The next wait is long enough for that timer to fire.
  await ask(true)
  await vi.advanceTimersByTimeAsync(5000)
  expect(ui.online).toBe(true)
})
