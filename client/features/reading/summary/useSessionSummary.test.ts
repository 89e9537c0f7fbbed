// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CurrentUser, UserBook } from '@contract/records'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { fakeServer, settled } from '@/testing/fakeServer'
import { newSessionState, stopSession } from '@/utils/readingSession'
import { useSessionSummary } from './useSessionSummary'

const page = { template: '<i />' }
const session = { readerId: 'mara', userBookId: 'emma', startPage: 10 }

/** The summary of a minute's reading. */
function openSummary() {
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara' } as CurrentUser
  saveSessionState(stopSession(newSessionState(session, Date.now() - 60_000)), 'emma')
  const server = fakeServer()
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: page }] })
  let summary: ReturnType<typeof useSessionSummary> | undefined
  mount(
    { ...page, setup: () => { summary = useSessionSummary('emma') } },
    { global: { plugins: [router] } },
  )
  return { server, summary }
}

const saved = { userBook: { id: 'emma' }, today: {}, session: {}, newBadges: [] }

test('a session that is saved late leaves alone the one that has begun since', async () => {
  const { server, summary } = openSummary()
  void summary?.done()
  await settled()
  const next = newSessionState(session)
  saveSessionState(next, 'emma')
  server.call('POST /sessions').answer(saved)
  await settled()
  expect(loadSessionState('emma', 'mara')).toEqual(next)
})

test('the last pages of a finished book belong to the session', async () => {
  const { server, summary } = openSummary()
  useLibraryStore().remember({ id: 'emma', pageCount: 470, progressPage: 10 } as UserBook)
  void summary?.finish()
  await settled()
  server.call('POST /sessions').answer(saved)
  await settled()
  server.call('PATCH /library/emma').answer({ id: 'emma', pageCount: 470, status: 'read', newBadges: [] })
  await settled()
  expect(server.call('POST /sessions').body).toMatchObject({ startPage: 10, endPage: 470 })
})
