// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CurrentUser } from '@contract/records'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { fakeServer, settled } from '@/testing/fakeServer'
import { newSessionState, stopSession } from '@/utils/reading/readingSession'
import { useSessionSummary } from './useSessionSummary'

const page = { template: '<i />' }

test('a session that is saved late leaves alone the one that has begun since', async () => {
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
  const session = { readerId: 'mara', userBookId: 'emma', startPage: 10 }
  saveSessionState(stopSession(newSessionState(session, Date.now() - 60_000)), 'emma')
  const server = fakeServer()
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: page }] })
  let summary: ReturnType<typeof useSessionSummary> | undefined
  mount(
    { ...page, setup: () => { summary = useSessionSummary('emma') } },
    { global: { plugins: [router] } },
  )

  void summary?.done()
  await settled()
  const next = newSessionState(session)
  saveSessionState(next, 'emma')
  server.call('POST /sessions').answer({ userBook: { id: 'emma' }, today: {}, session: {}, newBadges: [] })
  await settled()
  expect(loadSessionState('emma', 'mara')).toEqual(next)
})
