// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CurrentUser } from '@contract/records'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { fakeServer, settled } from '@/testing/fakeServer'
import { isStopped, newSessionState } from '@/utils/readingSession'
import { useReadingSession } from './useReadingSession'

const page = { template: '<i />' }

function openSession() {
  let session: ReturnType<typeof useReadingSession> | undefined
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: page }] })
  const wrapper = mount({ ...page, setup: () => { session = useReadingSession('emma') } }, { global: { plugins: [router] } })
  if (!session) throw new Error('no session')
  return { ...session, leave: () => wrapper.unmount() }
}

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
})

test('a book that arrives late begins no session for a reader who has left', async () => {
  const server = fakeServer()
  const { open, leave } = openSession()
  void open()
  leave()
  server.call('GET /library/emma').answer({ id: 'emma', progressPage: 10 })
  await settled()
  expect(loadSessionState('emma', 'mara')).toBeNull()
})

test('nor for one who has discarded it', async () => {
  const server = fakeServer()
  const { open, discard } = openSession()
  void open()
  discard()
  server.call('GET /library/emma').answer({ id: 'emma', progressPage: 10 })
  await settled()
  expect(loadSessionState('emma', 'mara')).toBeNull()
})

test('nor for one who has stopped already', async () => {
  const server = fakeServer()
  saveSessionState(newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 10 }, Date.now() - 60_000), 'emma')
  const { open, stopAndSave } = openSession()
  void open()
  void stopAndSave()
  server.call('GET /library/emma').answer({ id: 'emma', progressPage: 10 })
  await settled()
  expect(loadSessionState('emma', 'mara')).toSatisfy(isStopped)
})
