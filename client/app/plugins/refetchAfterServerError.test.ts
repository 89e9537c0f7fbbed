// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { apiRequest } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { refetchNeeded } from '@/stores/events'
import { refetchAfterServerError } from './refetchAfterServerError'

test('refetches after server errors with growing delays, until the server responds', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
  let status = 500
  vi.stubGlobal('fetch', async () => Response.json({ code: 'any' }, { status }))
  const startedAt = Date.now()
  const refetchTimes: number[] = []
  const load = () => apiRequest('/home').catch(() => {}) // Pages show the error themselves.
  refetchAfterServerError()
  refetchNeeded.on(() => {
    refetchTimes.push((Date.now() - startedAt) / 1000)
    void load()
  })

  await load()
  await vi.advanceTimersByTimeAsync(100_000)
  // Each failed refetch starts a timer with twice the delay: 5, then 5 + 10 = 15, 15 + 20 = 35 and
  // 35 + 40 = 75 seconds.
  expect(refetchTimes).toEqual([5, 15, 35, 75])
  status = 200
  await vi.advanceTimersByTimeAsync(300_000)
  // The timer started at 75 s was already running, so it still fires, after 60 s instead of 80
  // because of the maximum. That load succeeds, so no other follows.
  expect(refetchTimes).toEqual([5, 15, 35, 75, 135])

  status = 404
  await load()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(refetchTimes).toHaveLength(5)
  status = 429
  await load()
  await vi.advanceTimersByTimeAsync(5000)
  // Unlike a 404, a 429 leads to a refetch. The last one was more than 30 s ago, so the delay is 5
  // s again.
  expect(refetchTimes).toHaveLength(6)
  vi.useRealTimers()
})
