// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { router } from '@/router'
import { useUiStore } from '@/stores/ui'
import { fakeServer, settled } from '@/testing/fakeServer'
import { pageCode } from './pageCode'

test('a page that an update has replaced is opened anew, once, and only when the server is there', async () => {
  setActivePinia(createPinia())
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  const gone = new TypeError('Failed to fetch dynamically imported module')
  const notFound = () => {
    window.dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: gone }))
    return Promise.reject(gone)
  }
  router.addRoute({ path: '/replaced', component: notFound })
  const server = fakeServer()
  pageCode()
  const open = async (path: string) => {
    await router.push(path).catch(() => {})
    return server.call('GET /version')
  }

  const inTunnel = await open('/replaced')
  // With the server out of reach, `justReloaded()` isn't called and stores no time. Otherwise the
  // next attempt would count as a repeat and not reload.
  inTunnel.cut()
  await settled()
  expect([assign.mock.calls, useUiStore().toasts]).toMatchObject([[], [{ key: 'errors.offline' }]])

  // In the first round nothing is stored, which reads as 0, long ago, so the app reloads. The
  // second comes within 10,000 ms of the time stored then, and shows the offline message instead.
  for (const path of ['/replaced?from=home', '/replaced']) {
    const there = await open(path)
    there.answer({ contract: 1 })
    await settled()
  }
  expect(assign.mock.calls).toEqual([['/replaced?from=home']])
})
