// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { apiRequest } from '@/core/api'
import { fakeServer } from '@/testing/fakeServer'
import { readerChanged } from './events'
import { serverRecord, serverRecords } from './serverRecord'
import { useUiStore } from './ui'
import { useAction } from './useAction'

/**
 * Checks how records held by the client stay in step with the server when responses are late,
 * stale, refused or lost, and how actions behave around a request. A record gets a function that
 * loads it, and a change gets the new values together with a function that sends them. The fake
 * server answers a call at once if a rule exists for it; otherwise the call stays open until the
 * test answers it. That lets tests finish overlapping calls in the order they need.
 */
interface Plan { books: number, pages: number }

/**
 * Returns a function instead of starting the request, so that the record decides when to send it.
 * A change may have to wait for an earlier one.
 */
const patch = (body: Partial<Plan>) => () => apiRequest<Partial<Plan>>('/plan', { method: 'PATCH', body })

// A new Pinia for each test keeps toasts of one test out of the next.
beforeEach(() => setActivePinia(createPinia()))

test('the latest response of overlapping loads wins, but doesn\'t undo a pending change', async () => {
  const server = fakeServer()
  const plan = serverRecord(() => apiRequest<Plan>('/plan'))
  void plan.load()
  void plan.load()
  const [first, second] = server.calls
  // Answered in reverse order: the later load sets 12 books, and the earlier one, arriving last
  // with 1, must not overwrite them.
  second?.answer({ books: 12, pages: 100 })
  await flushPromises()
  first?.answer({ books: 1, pages: 1 })
  await flushPromises()
  expect(plan.value.value).toEqual({ books: 12, pages: 100 })

  void plan.load()
  // Taken before the change, because the record will send another call with the same name.
  const overtaken = server.calls.at(-1)
  const changing = plan.change({ books: 20 }, patch({ books: 20 }))
  expect(plan.value.value, 'the change is visible at once').toEqual({ books: 20, pages: 100 })
  server.call('PATCH /plan').answer({ books: 20 })
  await changing
  // This response was requested before the change, so nothing of it is used, not even the 150
  // pages, which the change didn't touch.
  overtaken?.answer({ books: 12, pages: 150 })
  await flushPromises()
  expect(plan.value.value, 'the stale response is ignored').toEqual({ books: 20, pages: 100 })
  // No `load()` was called for this request: the record repeats the overtaken load by itself, and
  // stays loading until this answer.
  server.call('GET /plan').answer({ books: 20, pages: 150 })
  await flushPromises()
  expect([plan.value.value, plan.loading.value]).toEqual([{ books: 20, pages: 150 }, false])
})

test('sends changes in order, and rolls back only a failed one', async () => {
  const server = fakeServer({ 'GET /plan': { books: 12, pages: 100 } })
  const plan = serverRecord(() => apiRequest<Plan>('/plan'))
  await plan.load()
  const refused = plan.change({ books: 20, pages: 0 }, patch({ books: 20, pages: 0 }))
  const accepted = plan.change({ books: 30 }, patch({ books: 30 }))
  expect(server.names(), 'the second change waits for the first').toEqual(['GET /plan', 'PATCH /plan'])
  server.call('PATCH /plan').refuse('invalid_goal')
  await expect(refused).rejects.toMatchObject({ code: 'invalid_goal' })
  // The refused change had set both fields. Pages return to 100, but books stay at 30, because the
  // second change is still pending and sits on top of the restored record.
  expect(plan.value.value).toEqual({ books: 30, pages: 100 })
  // Gives the waiting second change time to be sent. Before that there is no open call to answer.
  await flushPromises()
  server.call('PATCH /plan').answer()
  await accepted
  expect(plan.value.value).toEqual({ books: 30, pages: 100 })
})

test('reloads the record after a lost response, once the server responds again', async () => {
  const server = fakeServer({ 'GET /plan': { books: 12, pages: 100 } })
  const plan = serverRecord(() => apiRequest<Plan>('/plan'))
  await plan.load()
  const lost = plan.change({ books: 20 }, patch({ books: 20 }))
  // Acts as if the server had saved the change although its response gets lost. The client can't
  // tell, so it first goes back to 12.
  server.rules['GET /plan'] = { books: 20, pages: 100 }
  server.call('PATCH /plan').dropConnection()
  await expect(lost).rejects.toMatchObject({ code: 'offline' })
  expect(plan.value.value?.books).toBe(12)

  server.rules['GET /version'] = {}
  // Any successful request shows that the server is reachable again, even one unrelated to the
  // plan, and makes the record reload.
  await apiRequest('/version')
  await flushPromises()
  expect(plan.value.value?.books).toBe(20)
  expect(server.names().filter(name => name === 'GET /plan')).toHaveLength(2)
})

test('a stale load is repeated, and its new response replaces older ones', async () => {
  const server = fakeServer()
  const plan = serverRecord(() => apiRequest<Plan>('/plan'))
  void plan.load()
  void plan.load()
  server.calls[1]?.answer({ books: 12, pages: 100 })
  await flushPromises()
  plan.invalidate()
  // This load was under way when the record was invalidated, so its answer is discarded and a
  // third call follows. That repeat has to count as newer than the second load, or the 12 books
  // would stay.
  server.calls[0]?.answer({ books: 12, pages: 100 })
  await flushPromises()
  server.calls[2]?.answer({ books: 13, pages: 100 })
  await flushPromises()
  expect(plan.value.value?.books).toBe(13)
})

test('doesn\'t turn a record that is an array into an object', async () => {
  fakeServer({ 'GET /books': ['emma'] })
  const books = serverRecord(() => apiRequest<string[]>('/books'))
  await books.load()
  // Merging an array as if it were an object would give { 0: 'emma' }, which this comparison
  // rejects.
  expect(books.value.value).toEqual(['emma'])
})

test('clears the record when the reader changes, and ignores pending loads', async () => {
  const server = fakeServer({ 'GET /plan': { books: 12, pages: 100 } })
  const plan = serverRecord(() => apiRequest<Plan>('/plan'))
  await plan.load()
  // Without its rule the next load stays open, so it is still pending when the reader changes.
  delete server.rules['GET /plan']
  void plan.load()
  await readerChanged.trigger()
  expect([plan.value.value, plan.loading.value]).toEqual([null, false])
  // The answer was meant for the previous reader and must not fill the cleared record.
  server.call('GET /plan').answer({ books: 1, pages: 1 })
  await flushPromises()
  expect(plan.value.value).toBeNull()
})

test('a failed load rejects only while its page is open', async () => {
  const server = fakeServer()
  // The scope plays the part of a page's component, and stopping it is like leaving the page.
  const scope = effectScope()
  const plan = scope.run(() => serverRecord(() => apiRequest<Plan>('/plan')))
  const onError = vi.fn()
  plan?.load().catch(onError)
  server.call('GET /plan').refuse('internal', 500)
  await flushPromises()
  expect([plan?.failed.value, onError.mock.calls.length]).toEqual([true, 1])

  plan?.load().catch(onError)
  // The load is still open here. Its later failure must not reach `onError`, whose one call comes
  // from the first load.
  scope.stop()
  server.call('GET /plan').dropConnection()
  await flushPromises()
  expect(onError).toHaveBeenCalledOnce()
})

test('loads a cached record again only after it was invalidated', async () => {
  const server = fakeServer({ 'GET /plans/2025': { books: 12, pages: 100 } })
  const plans = serverRecords((year: number) => apiRequest<Plan>(`/plans/${year}`))
  await plans.load(2025)
  await plans.load(2025)
  expect(server.calls).toHaveLength(1)

  plans.invalidate()
  // Invalidating keeps the old values on display. They are replaced when the next load has its
  // answer.
  expect(plans.values.value[2025]).toEqual({ books: 12, pages: 100 })
  server.rules['GET /plans/2025'] = { books: 13, pages: 100 }
  expect(await plans.load(2025)).toEqual({ books: 13, pages: 100 })
  expect(server.calls).toHaveLength(2)
})

test('an action ignores double presses, and continues only while its page is open', async () => {
  const server = fakeServer()
  const scope = effectScope()
  const done = vi.fn()
  // Returns true for an error it has dealt with, which suppresses the toast. "invalid_goal"
  // therefore shows none, while "rate_limited" does.
  const explain = (error: unknown) => (error as { code: string }).code === 'invalid_goal'
  const action = () => useAction(patch({ books: 1 }), { onSuccess: done, handleError: explain })
  const { busy, run } = scope.run(action) as ReturnType<typeof action>
  void run()
  void run()
  expect([busy.value, server.calls.length]).toEqual([true, 1])
  server.call('PATCH /plan').refuse('invalid_goal')
  await flushPromises()
  // This call goes out because the failure before it has ended the busy state.
  void run()
  server.call('PATCH /plan').refuse('rate_limited', 429)
  await flushPromises()
  expect(useUiStore().toasts.map(toast => toast.key)).toEqual(['errors.rate_limited'])

  void run()
  scope.stop()
  server.call('PATCH /plan').answer()
  await flushPromises()
  // The request succeeded after the page was closed: `onSuccess` is skipped, but the busy state
  // still ends.
  expect([done.mock.calls.length, busy.value]).toEqual([0, false])
})
