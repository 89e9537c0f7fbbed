// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { apiRequest } from '@/core/api'
import { useUiStore } from '@/stores/ui'
import { init } from './init'

test('a call without an answer shows the app as offline until the server can be reached again', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('ruvoConfig', { public: { apiBase: '', build: { expectedContract: 1 } } })
  // The stubbed `fetch` reads this at the time of the call, so flipping it cuts or restores the
  // connection for later requests, polls included.
  let reachable = true
  vi.stubGlobal('fetch', async () => {
    if (!reachable) throw new TypeError('Failed to fetch')
    return Response.json({ contract: 1 })
  })
  setActivePinia(createPinia())
  init()
  const ui = useUiStore()

  await vi.advanceTimersByTimeAsync(0)
  expect(ui.online).toBe(true)

  reachable = false
  apiRequest('/shelves').catch(() => {}) // Nobody waits for it.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ui.online).toBe(false)

  reachable = true
  // Five seconds are one poll interval, so a `GET /version` goes out within them, and its answer
  // counts as the sign of being back.
  await vi.advanceTimersByTimeAsync(5000)
  expect(ui.online).toBe(true)
})
