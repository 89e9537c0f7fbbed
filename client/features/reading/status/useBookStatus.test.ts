// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { UserBook } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useBookStatus } from './useBookStatus'

const today = dayKey()

afterEach(() => { vi.useRealTimers() })

function openPage(savedBook: Partial<UserBook>) {
  setActivePinia(createPinia())
  const server = fakeServer()
  const library = useLibraryStore()
  library.remember({ id: 'emma', book: { id: 'work' }, ...savedBook } as UserBook)
  const template = '<i />'
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: { template } }] })
  const page = { status: undefined as ReturnType<typeof useBookStatus> | undefined }
  mount({ template, setup: () => { page.status = useBookStatus('emma') } }, { global: { plugins: [router] } })
  if (!page.status) throw new Error('There is no page.')

  // Answers the pending change with the library's book, which already includes unsaved changes,
  // overlaid with the fields the server decides. The first flush lets the request go out, the
  // second lets its answer take effect.
  const respond = async (fields: Partial<UserBook>) => {
    await flushPromises()
    server.call('PATCH /library/emma').answer({ ...library.books.get('emma'), ...fields, newBadges: [] })
    await flushPromises()
  }
  return { server, respond, ...page.status }
}

const [start, finish] = ['2019-05-01', '2019-06-02']

// After the title, each row gives whether the dates are restored, the saved start and finish, the
// start in the server's answer, and the start the reader then enters.
test.for([
  ['restores both dates', true, start, finish, start, null],
  ['restores missing dates', true, null, null, today, null],
  ['sets a new finish date if the reader has changed the start date', false, start, finish, start, today],
  ['sets a new finish date if the reader has added a start date', false, null, finish, null, today],
] as const)('choosing "Finished" again %s', async ([, isRestored, startedOn, finishedOn, startFromServer, enteredStart]) => {
  const { server, respond, book, change } = openPage({ status: 'read', startedOn, finishedOn })
  // This change makes the composable remember the dates, as the book is still finished when it is
  // called.
  change({ status: 'reading' })
  await respond({ startedOn: startFromServer, finishedOn: null })
  if (enteredStart) {
    change({ startedOn: enteredStart })
    await respond({})
  }
  // Is `false` for the rows without restored dates. Spreading it below then adds nothing, so the
  // request must not contain any dates.
  const restoredDates = isRestored && { startedOn, finishedOn }
  // The refusal rolls the book back to being read. The second round shows that the remembered
  // dates outlast a failed attempt.
  for (const attempt of ['first attempt', 'attempt after a failure']) {
    change({ status: 'read' })
    expect(book.value, attempt).toMatchObject(restoredDates || { startedOn: enteredStart, finishedOn: today })
    await flushPromises()
    const request = server.call('PATCH /library/emma')
    expect(request.body, attempt).toEqual({ status: 'read', localDate: today, ...restoredDates })
    request.refuse('rate_limited', 429)
    await flushPromises()
  }
})

test('choosing "Finished" again on another day sets a new finish date', async () => {
  // Fakes only the date, so that `flushPromises` still runs on real timers.
  vi.useFakeTimers({ now: new Date('2026-03-01T20:00'), toFake: ['Date'] })
  const { respond, book, change } = openPage({ status: 'read', startedOn: start, finishedOn: finish })
  change({ status: 'reading' })
  await respond({ finishedOn: null })
  // Only 23 hours later, but on another calendar day, which is what ends the memory of the old
  // dates.
  vi.setSystemTime(new Date('2026-03-02T19:00'))
  change({ status: 'read' })
  expect(book.value?.finishedOn).toBe('2026-03-02')
})

test('finishes a book today if its status is changed back and forth before the server responds', async () => {
  const { server, respond, change } = openPage({ status: 'reading', startedOn: start, finishedOn: null })
  // All three changes are made before any response. At the second one the book already counts as
  // finished today, so that date is remembered and sent again with the third.
  for (const status of ['read', 'paused', 'read'] as const) change({ status })
  // Answers the first two requests, so that the last expectation sees the third.
  await respond({})
  await respond({})
  expect(server.call('PATCH /library/emma').body).toMatchObject({ status: 'read', finishedOn: today })
})
