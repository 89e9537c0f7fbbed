// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { trackLaunch } from '@/core/launchLoads'
import { useAuthStore } from '@/stores/auth'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { handleSessionExpiry } from './handleSessionExpiry'

test('shows only one message if several calls fail because the session has expired', async () => {
  setActivePinia(createPinia())
  trackLaunch(Promise.resolve())
  const server = fakeServer({ 'POST /auth/login': { id: 'mara' } as CurrentUser })
  const [auth, ui, shelf] = [useAuthStore(), useUiStore(), useShelfStore()]
  handleSessionExpiry()
  // The handler ignores refusals unless somebody is signed in, so sign in first.
  await auth.login('mara', 'secret')

  // Both calls are under way before either is refused. `allSettled` keeps their rejections from
  // surfacing as unhandled.
  void Promise.allSettled([shelf.loadSettings(), shelf.loadCustom()])
  server.call('GET /shelf/settings').refuse('unauthorized', 401)
  server.call('GET /shelves').refuse('unauthorized', 401)
  // The first refusal starts the check with 'GET /me', which stays open until it is refused below.
  // The second one arrives during that check and returns early.
  await flushPromises()
  server.call('GET /me').refuse('unauthorized', 401)
  await flushPromises()

  // One check and one toast show that `isChecking` held back the second refusal.
  expect(server.names().filter(name => name === 'GET /me')).toHaveLength(1)
  expect(auth.signedIn).toBe(false)
  expect(ui.toasts.map(({ key }) => key)).toEqual(['errors.unauthorized'])
})
