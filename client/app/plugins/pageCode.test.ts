// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { router } from '@/router'
import { useUiStore } from '@/stores/ui'
import { pageCode } from './pageCode'

test('a page that an update has replaced is opened anew, once', async () => {
  setActivePinia(createPinia())
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  const gone = new TypeError('Failed to fetch dynamically imported module')
  const notFound = () => {
    window.dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: gone }))
    return Promise.reject(gone)
  }
  router.addRoute({ path: '/replaced', component: notFound })
  pageCode()

  await router.push('/replaced?from=home').catch(() => {})
  await router.push('/replaced').catch(() => {})
  expect(assign.mock.calls).toEqual([['/replaced?from=home']])
  expect(useUiStore().toasts).toMatchObject([{ key: 'errors.offline' }])
})
