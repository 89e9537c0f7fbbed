// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { defaultShelfSettings, useShelfStore } from '@/stores/bookcase'
import { fakeServer } from '@/testing/fakeServer'
import { useShelfDraft } from './useShelfDraft'

/**
 * Under fake timers, time stands still until this advances it. Even 0 ms lets waiting promise
 * callbacks run.
 */
const later = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

function openPage() {
  setActivePinia(createPinia())
  const server = fakeServer()
  const shelf = useShelfStore()
  let page!: ReturnType<typeof useShelfDraft>
  // Mounting runs setup at once, so page is set before it's returned, and gives the draft a
  // component that can be unmounted.
  const wrapper = mount({ setup: () => { page = useShelfDraft() }, render: () => null })
  return { server, shelf, page, leave: () => wrapper.unmount() }
}

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

test('quick changes of the bookcase settings are combined into one request', async () => {
  const { server, shelf, page } = openPage()
  shelf.settings = { ...defaultShelfSettings }

  page.choose({ sort: 'stars' })
  page.choose({ showStats: false })
  // A request sent within these 299 ms would carry 'stars' and fail the comparison of calls below.
  await later(299)
  page.choose({ sort: 'alpha', showStats: true })
  expect(page.draft.value).toMatchObject({ sort: 'alpha', showStats: true })
  await later(300)
  // showStats went to false and back to true, so only sort is left to send.
  expect(server.calls.map(({ name, body }) => [name, body])).toEqual([['PATCH /shelf/settings', { sort: 'alpha' }]])

  server.call('PATCH /shelf/settings').refuse('unknown', 500)
  await later()
  expect(page.draft.value.sort).toBe('date')
})

test('changes made while the bookcase settings are loading are kept', async () => {
  const { server, shelf, page } = openPage()
  const loading = shelf.loadSettings()

  // 'date' is also the default sort, yet it has to be sent, since the server's answer turns out to
  // be 'alpha'.
  page.choose({ sort: 'date' })
  await later(300)
  server.call('GET /shelf/settings').answer({ ...defaultShelfSettings, sort: 'alpha', showDecor: false })
  await loading
  expect(page.draft.value).toMatchObject({ sort: 'date', showDecor: false })
  expect(server.call('PATCH /shelf/settings').body).toEqual({ sort: 'date' })
})

test('a changed setting is saved even if the reader leaves the page at once', async () => {
  const { server, page, leave } = openPage()
  page.choose({ caseOrder: 'oldest' })
  leave()
  // No 300 ms pass here, so the request must come from leaving, not from waiting.
  await later()
  expect(server.names()).toEqual(['PATCH /shelf/settings'])
})
