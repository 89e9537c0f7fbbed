// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import type { CurrentUser } from '@contract/records'
import { trackLaunch } from '@/core/launchLoads'
import { useLiveStream } from '@/core/liveStream'
import { useAuthStore } from '@/stores/auth'
import { refetchNeeded } from '@/stores/events'
import { useSocialStore } from '@/stores/social'
import { fakeServer } from '@/testing/fakeServer'
import { live } from './live'

test('reconnects the stream and reloads the invitations when the reader changes', async () => {
  setActivePinia(createPinia())
  trackLaunch(Promise.resolve())
  const server = fakeServer({ 'GET /social/invitations/count': { count: 2 }, 'POST /auth/logout': undefined })
  const [auth, social] = [useAuthStore(), useSocialStore()]
  const signIn = async (id: string) => {
    server.rules['POST /auth/login'] = { id } as CurrentUser
    await auth.login(id, 'secret')
    await flushPromises()
  }
  const connections = () => server.names().filter(name => name === 'GET /social/stream').length

  live()
  await flushPromises()
  // Nobody is signed in: the watcher on the reader's id doesn't run at once, and `refreshInvites`
  // does run but stops at `auth.signedIn`.
  expect(server.names()).toEqual([])
  await signIn('mara')
  expect(social.invites).toBe(2)

  const page = createApp({ setup: () => { useLiveStream({}) }, render: () => null })
  page.mount(document.createElement('div'))
  server.rules['GET /social/invitations/count'] = { count: 0 }
  await signIn('jonas')
  expect([connections(), social.invites]).toEqual([2, 0])

  // Two quick changes in another window cause only one refetch.
  const [other, onChange] = [new BroadcastChannel('ruvo.changes'), vi.fn()]
  refetchNeeded.on(onChange)
  // The second message arrives while the timer of the first is pending, and `scheduleRefetch` then
  // does nothing.
  for (const _ of ['first', 'second']) other.postMessage(null)
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce(), 3000)
  other.close()

  await auth.logout()
  await flushPromises()
  // Signing out leaves no id, so the stream is closed without a new connection.
  expect(connections()).toBe(2)
  page.unmount()
})

test('continuous changes elsewhere cause a refetch only every five seconds', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  fakeServer({ 'GET /social/invitations/count': { count: 0 } })
  const windows = { onmessage: () => {}, postMessage: () => {} }
  // `new` needs a real function, not an arrow function, and yields the object that it returns. So
  // `live()` puts its handler on `windows`, where the test can call it.
  vi.stubGlobal('BroadcastChannel', function () { return windows })
  live()
  useAuthStore().me = { id: 'mara' } as CurrentUser

  const startedAt = Date.now()
  const refetchTimes: number[] = []
  refetchNeeded.on(() => { refetchTimes.push(Date.now() - startedAt) })
  for (let step = 0; step < 24; step++) {
    windows.onmessage()
    await vi.advanceTimersByTimeAsync(500)
  }
  // The change at 0 starts a timer of 1000 ms, which later changes don't restart. The one at 1000
  // then waits max(1000, 1000 + 5000 - 1000) = 5000 ms, until 6000, and the one at 6000 until
  // 11,000. The next refetch would come at 16,000, after the 12 seconds of the loop.
  expect(refetchTimes).toEqual([1000, 6000, 11_000])
  vi.useRealTimers()
})
