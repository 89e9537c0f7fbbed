// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CurrentUser } from '@contract/records'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { fakeServer } from '@/testing/fakeServer'
import { isStopped, newSessionState, stopSession } from '@/utils/reading/readingSession'
import { useReadingSession } from './useReadingSession'

const page = { template: '<i />' }

/**
 * Mounts a component, because the composable needs an injected router and a scope that ends with
 * the page. `leave` unmounts it, and sits beside `discard` in the result so that a test can pick
 * either by name.
 */
function openSession() {
  let session: ReturnType<typeof useReadingSession> | undefined
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: page }] })
  const wrapper = mount({ ...page, setup: () => { session = useReadingSession('emma') } }, { global: { plugins: [router] } })
  if (!session) throw new Error('no session')
  return { ...session, router, leave: () => wrapper.unmount() }
}

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
})

test.each(['leave', 'discard'] as const)('doesn\'t start a session if the book loads only after the reader chose to %s', async end => {
  const server = fakeServer()
  const session = openSession()
  // Not awaited, since it waits for the book, which the test delivers only after the reader has
  // gone.
  void session.prepareSession()
  session[end]()
  server.call('GET /library/emma').answer({ id: 'emma', progressPage: 10, book: {} })
  await flushPromises()
  // The arriving book would normally trigger the automatic start. Unmounting ends that watcher
  // with its scope, while discarding cancels it explicitly.
  expect(loadSessionState('emma', 'mara')).toBeNull()
})

test.each(['here', 'in another window'])('doesn\'t start a second session if the first was stopped %s while the book loaded', async where => {
  const server = fakeServer()
  const running = newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 10 }, Date.now() - 60_000)
  // Must be stored before `openSession`, since the timer reads the storage during setup.
  saveSessionState(running, 'emma')
  const { prepareSession, stopAndSave } = openSession()
  void prepareSession()
  if (where === 'here') {
    void stopAndSave()
  } else {
    saveSessionState(stopSession(running), 'emma')
    // Browsers send storage events only to other windows, so the test dispatches one itself. Its
    // key has to match the one of this book's session, or the timer ignores it.
    window.dispatchEvent(new StorageEvent('storage', { key: 'ruvo.session.emma' }))
  }
  // The stopped session no longer counts as open, but the book is now there, so only an automatic
  // start that is already used up or cancelled prevents a second session.
  server.call('GET /library/emma').answer({ id: 'emma', progressPage: 10, book: {} })
  await flushPromises()
  expect(loadSessionState('emma', 'mara')).toSatisfy(isStopped)
})

test('redirects to home if the book was removed from the library', async () => {
  const server = fakeServer()
  const { prepareSession, router } = openSession()
  void prepareSession()
  // No timer is stored here. With one, the reader would stay on the page to stop it.
  server.call('GET /library/emma').refuse('not_found', 404)
  await flushPromises()
  expect(router.currentRoute.value.path).toBe('/home')
})

test('lets the reader stop again if the summary doesn\'t open', async () => {
  const { stopping, stopAndSave, router } = openSession()
  // Refuses every navigation, so the route never becomes the summary's, and `stopAndSave` has to
  // release `stopping`.
  router.beforeEach(() => false)
  await stopAndSave()
  expect(stopping.value).toBe(false)
})
