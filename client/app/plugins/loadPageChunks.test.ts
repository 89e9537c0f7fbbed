// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, test, vi } from 'vitest'
import { router } from '@/router'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { loadPageChunks } from './loadPageChunks'

const gone = new TypeError('Failed to fetch dynamically imported module')
/**
 * Acts like Vite's loader, which announces a failed import on `window` before the import rejects.
 */
const notFound = () => {
  window.dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: gone }))
  return Promise.reject(gone)
}
const settled = () => vi.advanceTimersByTimeAsync(0)

// Done once, because the handlers stay on the shared router: a second `loadPageChunks()` would
// handle each failure twice.
beforeAll(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  router.addRoute({ path: '/replaced', component: notFound })
  loadPageChunks()
})

test('reloads the app once if an update has replaced the code of a page', async () => {
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  const server = fakeServer()
  const open = async (path: string) => {
    await router.push(path).catch(() => {})
    return server.call('GET /version')
  }

  const inTunnel = await open('/replaced')
  inTunnel.dropConnection()
  await settled()
  expect([assign.mock.calls, useUiStore().toasts]).toMatchObject([[], [{ key: 'errors.offline' }]])

  // The first round restarts the app and stores a delay of 10,000 ms. The clock stands still, so
  // in the second round 0 ms have passed, and `restartAppIfNeeded` returns false before it asks
  // the server.
  for (const path of ['/replaced?from=home', '/replaced']) {
    const there = await open(path)
    there.answer({ contract: 1 })
    await settled()
  }
  expect(assign.mock.calls).toEqual([['/replaced?from=home']])
})

test('retries a failed first page with growing delays until the server is back', async () => {
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  const server = fakeServer()
  await router.push('/replaced').catch(() => {})
  await vi.advanceTimersByTimeAsync(60_000)
  expect(assign).not.toHaveBeenCalled()

  server.rules['GET /version'] = { contract: 1 }
  await vi.advanceTimersByTimeAsync(10_000)
  expect(assign).toHaveBeenCalledExactlyOnceWith('/replaced')
  await vi.advanceTimersByTimeAsync(3_600_000)
  // `assign` is mocked, so the first page stays missing and restarts go on. With delays that
  // double from 10 s, they come no sooner than 10, 30, 70, 150, 310, 630, 1270 and 2550 s after
  // the first. At a fixed 10 s there could be some 360.
  expect(assign.mock.calls.length).toBeLessThan(12)

  router.addRoute({ path: '/there', component: { template: '<i />' } })
  await router.push('/there')
  const callCount = server.calls.length
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(server.calls).toHaveLength(callCount)
})

test('doesn\'t reload if the reader has opened another page in the meantime', async () => {
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  const server = fakeServer()
  useUiStore().toasts = []
  // A restart left over from an earlier test could make `restartAppIfNeeded` give up before it
  // asks the server.
  sessionStorage.clear()
  await router.push('/replaced').catch(() => {})
  router.addRoute({ path: '/elsewhere', component: { template: '<i />' } })
  await router.push('/elsewhere')
  // The answer comes only after the move to `/elsewhere`: the current path has changed, so
  // `restartAppIfNeeded` returns true, with neither a restart nor a toast.
  server.call('GET /version').answer({ contract: 1 })
  await settled()
  expect([assign.mock.calls, useUiStore().toasts]).toEqual([[], []])
})
