// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { CurrentUser } from '@contract/records'
import { onlineAgain } from '@/core/api'
import { trackLaunch } from '@/core/launchLoads'
import { useAuthStore } from '@/stores/auth'
import { refetchNeeded } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { handleSessionExpiry } from './handleSessionExpiry'
import { refetchOnReturn } from './refetchOnReturn'

test('a reconnect shows a changed language or a deleted account', async () => {
  setActivePinia(createPinia())
  trackLaunch(Promise.resolve())
  const mara = (locale: string) => ({ id: 'mara', settings: { locale } }) as CurrentUser
  // Login answers with 'en', so 'pl' proves that the reconnect refetched the reader.
  const server = fakeServer({ 'POST /auth/login': mara('en'), 'GET /me': mara('pl') })
  const [auth, ui] = [useAuthStore(), useUiStore()]
  const reconnect = async () => {
    // Flushing after each change lets watchers see the offline state first. If both changes came
    // at once, the watched value would end up unchanged and nothing would be refetched.
    for (const online of [false, true]) {
      ui.online = online
      if (online) void onlineAgain.trigger()
      await flushPromises()
    }
  }
  handleSessionExpiry()
  refetchOnReturn()
  await auth.login('mara', 'secret')
  await reconnect()
  expect(auth.settings?.locale).toBe('pl')

  const deletion = auth.deleteAccount('secret')
  // The reply is lost, so the client can't tell whether the account is gone until it asks the
  // server again.
  server.call('POST /me/delete').dropConnection()
  await expect(deletion).rejects.toMatchObject({ code: 'offline' })
  // Without this rule, the test answers each `GET /me` call itself.
  delete server.rules['GET /me']
  await reconnect()
  // After the first rejected call, the app checks the session with another one.
  for (const _ of ['refused', 'sure']) {
    server.call('GET /me').refuse('unauthorized', 401)
    await flushPromises()
  }
  // The deletion is reported once, with no other toast for the ended session.
  expect([auth.signedIn, ui.toasts.map(({ key }) => key)]).toEqual([false, ['account.deleted']])
})

test('refetches when the reader is active again, but not before the finger is lifted', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  fakeServer()
  useAuthStore().me = { id: 'mara' } as CurrentUser
  refetchOnReturn()
  const back = vi.fn()
  refetchNeeded.on(back)
  const after = async (seconds: number, ...events: string[]) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    for (const event of events) window.dispatchEvent(new Event(event))
    await nextTick()
    return back.mock.calls.length
  }
  expect(await after(50, 'wheel')).toBe(0)
  // The wheel event restarted the idle time, so two waits of 50 s don't add up to an absence of
  // more than 60 s.
  expect(await after(50, 'touchend')).toBe(0)
  // After 61 s the reader is idle, and `touchstart` isn't among the activity events, so they still
  // count as away.
  expect(await after(61, 'touchstart')).toBe(0)
  // The first event ends the idle time and the others change nothing, so one tap refetches only
  // once.
  expect(await after(1, 'touchend', 'mousemove', 'mouseup')).toBe(1)

  // While offline, the refetch waits for the connection.
  const ui = useUiStore()
  ui.online = false
  expect(await after(61, 'keyup')).toBe(1)
  ui.online = true
  expect(await after(0)).toBe(2)
  vi.useRealTimers()
})
