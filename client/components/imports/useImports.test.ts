// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ImportJob } from '@contract/records'
import { refetchNeeded } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useImports } from './useImports'

/**
 * Runs useImports in a mounted panel against a fake server and a fake clock, and checks which
 * jobs, requests and messages result. A test stores jobs, moves the clock until a request is open,
 * and then answers, refuses or drops it, so the order of these steps decides which response comes
 * late. The list of imports is answered from the rules of the server, unless a test deletes that
 * rule to drop the request by hand. The waits follow the polling: 1000 ms while books are being
 * matched, 5000 ms for retries and after a lost connection.
 */
const job = (id: string, change: Partial<ImportJob> = {}): ImportJob => ({
  id, source: 'goodreads', status: 'matching', total: 9, pending: 9, retrying: 0, found: 0, review: 0, missing: 0,
  nextAttemptAt: null, ...change,
})
/**
 * Adding such an import counts as 8 books: 7 found and 1 to review, without the missing one.
 */
const matched = { status: 'ready', pending: 0, found: 7, review: 1, missing: 1 } as const

beforeEach(() => {
  // Polling sleeps with setTimeout, so the clock must be replaced before a panel is mounted.
  vi.useFakeTimers()
  setActivePinia(createPinia())
})
afterEach(() => { vi.useRealTimers() })

/**
 * Passing 0 ms is useful too, since the async variant lets waiting promises continue. Without it,
 * an answer wouldn't have reached the jobs yet.
 */
const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

/**
 * The composable registers an unmount hook, so it has to run in the setup of a component. On
 * return, the stored jobs are loaded and the first polling wait has begun, so the next pass counts
 * from there.
 */
async function panelWith(stored: ImportJob[]) {
  const server = fakeServer({ 'GET /imports': stored })
  let imports: ReturnType<typeof useImports> | undefined
  const panel = mount({ setup: () => { imports = useImports() }, template: '<i />' })
  await pass()
  if (!imports) throw new Error('There is no panel.')
  return { server, imports, panel }
}

test('the progress of an import is polled until its books are matched', async () => {
  // The first two jobs share a source, and only the first job of a source is kept, so the old one
  // is dropped.
  const { server, imports } = await panelWith([job('new'), job('old', matched), job('other', { source: 'storygraph', ...matched })])
  expect(imports.jobs.value.map(({ id }) => id)).toEqual(['new', 'other'])
  expect(imports.ready.value).toBe(false)

  await pass(1000)
  server.call('GET /imports/new').answer(job('new', matched))
  await pass(60_000)
  expect(server.names()).toEqual(['GET /imports', 'GET /imports/new'])
  // Both remaining imports are matched now, which gives 8 + 8 = 16 books. No job is open any more,
  // so the minute before brought no further request.
  expect([imports.ready.value, imports.toAdd.value, imports.percent.value]).toEqual([true, 16, 100])
})

test('a late response about an earlier file doesn\'t change the new import', async () => {
  const { server, imports } = await panelWith([job('old')])
  await pass(1000)
  const late = server.call('GET /imports/old')
  // Not awaited, because the upload can't end before the test answers its request below.
  void imports.upload('goodreads', 'title,author')
  server.call('POST /imports').answer(job('new'))
  await pass()
  late.answer(job('old', matched))
  await pass(1000)
  expect(imports.jobs.value).toEqual([job('new')])
  expect(server.names().slice(-2)).toEqual(['POST /imports', 'GET /imports/new'])
})

test('a late response to a retry doesn\'t bring back a replaced file', async () => {
  const old = job('old', { status: 'retrying', pending: 0, retrying: 9 })
  const { server, imports } = await panelWith([old])
  void imports.retry()
  void imports.upload('goodreads', 'title,author')
  server.call('POST /imports').answer(job('new'))
  await pass()
  // Polling isn't involved here. The response is ignored because its id is no longer among the
  // jobs.
  server.call('POST /imports/old/retry').answer(old)
  await pass()
  expect(imports.jobs.value).toEqual([job('new')])
})

test('books that were added aren\'t offered again, even if the next import fails', async () => {
  const second = job('second', { source: 'storygraph', ...matched })
  const { server, imports } = await panelWith([job('first', matched), second])
  // Must be set before the commit, which reloads the list as soon as it ends, even after an error.
  server.rules['GET /imports'] = [second]
  const failing = imports.commit()
  server.call('POST /imports/first/commit').answer({ added: 6, updated: 2 })
  await pass()
  // A refusal is not a lost connection, so the commit isn't sent a second time.
  server.call('POST /imports/second/commit').refuse('internal', 500)
  expect(await failing).toBeNull()
  await pass()
  expect([imports.toAdd.value, imports.committing.value]).toEqual([8, false])

  // Added books aren't offered again even if the remaining imports can't be reloaded.
  delete server.rules['GET /imports']
  const committed = imports.commit()
  server.call('POST /imports/second/commit').answer({ added: 8, updated: 0 })
  // The number arrives while the reload is still open, so readers don't wait for it.
  expect(await committed).toBe(8)
  server.call('GET /imports').dropConnection()
  await pass()
  expect(imports.jobs.value).toEqual([])
})

test('books that were added in another window aren\'t offered any more', async () => {
  const { server, imports } = await panelWith([job('first', matched)])
  server.rules['GET /imports'] = []
  await refetchNeeded.trigger()
  await pass()
  expect(imports.ready.value).toBe(false)
})

test('an import disappears when the server has found and added its last books', async () => {
  const late = job('late', { status: 'retrying', total: 2, pending: 0, retrying: 2 })
  const { server, imports } = await panelWith([late])
  server.rules['GET /imports'] = []
  await pass(5000)
  // The total falls from 2 to 0, and this difference is the number of books reported as added.
  server.call('GET /imports/late').answer({ ...late, status: 'ready', total: 0, retrying: 0 })
  await pass()
  expect(imports.jobs.value).toEqual([])
  expect(useUiStore().toasts).toMatchObject([{ key: 'import.added', params: { count: 2 } }])
})

test('reports books that the server has added, even if the status check of another import fails', async () => {
  const first = job('first', { status: 'retrying', total: 2, pending: 0, retrying: 2 })
  const second = job('second', { source: 'storygraph', status: 'retrying', pending: 0, retrying: 9 })
  const { server } = await panelWith([first, second])
  await pass(5000)
  // The job is updated at once and isn't asked about again. Its 2 books must therefore be
  // remembered across the failing request for the second import, and are reported after the next
  // successful round.
  server.call('GET /imports/first').answer({ ...first, status: 'ready', total: 0, retrying: 0 })
  await pass()
  server.call('GET /imports/second').dropConnection()
  await pass(5000)
  server.call('GET /imports/second').answer(second)
  await pass()
  expect(useUiStore().toasts).toMatchObject([{ key: 'import.added', params: { count: 2 } }])
})

test('a failed status check is repeated until it succeeds, and reported only if the reader is waiting', async () => {
  const retrying = job('slow', { status: 'retrying', pending: 0, retrying: 9 })
  const { server, imports, panel } = await panelWith([retrying])
  await pass(5000)
  server.call('GET /imports/slow').dropConnection()
  await pass(5000)
  // While a retry is pending, nobody is waiting for the result, so the lost connection stays
  // silent. Once the job is matching again, the same loss is reported.
  expect(useUiStore().toasts).toEqual([])
  server.call('GET /imports/slow').answer(job('slow'))
  await pass(1000)
  server.call('GET /imports/slow').dropConnection()
  await pass()
  expect(useUiStore().toasts).toMatchObject([{ key: 'errors.offline' }])
  await pass(5000)
  server.call('GET /imports/slow').dropConnection()
  await pass(5000)
  // The first message has gone by now, and the second loss in a row adds no new one.
  expect(useUiStore().toasts).toEqual([])
  server.call('GET /imports/slow').answer(job('slow', matched))
  await pass()
  expect(imports.ready.value).toBe(true)

  panel.unmount()
  const asked = server.calls.length
  await pass(60_000)
  expect(server.calls).toHaveLength(asked)
})

test('an import isn\'t reported as failed if only the response was lost', async () => {
  const { server, imports } = await panelWith([job('first', matched)])
  server.rules['GET /imports'] = []
  const committed = imports.commit()
  server.call('POST /imports/first/commit').dropConnection()
  await pass()
  // Nothing left to add means that the first commit had arrived. The result is then taken from the
  // counts of the job, 7 + 1 = 8, instead of this 0.
  server.call('POST /imports/first/commit').answer({ added: 0, updated: 0 })
  expect(await committed).toBe(8)
  expect(useUiStore().toasts).toEqual([])
})

test.for([
  ['added', [], ['import.added']],
  ['not added', [job('first', matched)], []],
] as const)('after a long outage, a message about added books appears only if they were added: %s', async ([, stored, told]) => {
  const { server, imports } = await panelWith([job('first', matched)])
  delete server.rules['GET /imports']
  const committed = imports.commit()
  // Drops the commit, its single repetition and the reload after it. The import stays unconfirmed,
  // since only a loaded list can tell whether it was added.
  for (const call of ['POST /imports/first/commit', 'POST /imports/first/commit', 'GET /imports']) {
    server.call(call).dropConnection()
    await pass()
  }
  expect(await committed).toBeNull()
  // Lets the error message of the failed commit disappear, so that only later messages are
  // compared.
  await pass(5000)
  server.rules['GET /imports'] = stored
  await refetchNeeded.trigger()
  await pass()
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(told)
})

test('a closed import panel sends no more requests, even if its upload ends later', async () => {
  const { server, imports, panel } = await panelWith([])
  void imports.upload('goodreads', 'title,author')
  panel.unmount()
  // The response still adds the job, but polling ends before its first wait because the panel is
  // gone.
  server.call('POST /imports').answer(job('new'))
  await pass(60_000)
  expect(server.names()).toEqual(['GET /imports', 'POST /imports'])
})
