/*
 * Checks that removing a book keeps an older response out of the statistics cache, and that a
 * change of reader empties both the cache and the comparison choice.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { requestPath } from '@/core/call'
import { fakeServer } from '@/testing/fakeServer'
import { bookRemoved, readerChanged } from './events'
import { useStatsStore } from './stats'

const all = requestPath('GET /stats/all')

beforeEach(() => setActivePinia(createPinia()))

test('doesn\'t cache a response that was requested before a book was removed', async () => {
  const server = fakeServer()
  const stats = useStatsStore()
  const first = stats.get(all)
  await bookRemoved.trigger({ userBookId: 'emma', workId: null })
  server.call('GET /stats/all').answer({ books: 12 })
  // The caller still gets the late response. It just isn't kept, since its 12 books include the
  // removed one.
  expect(await first).toEqual({ books: 12 })
  expect(stats.cached(all)).toBeNull()

  const second = stats.get(all)
  server.call('GET /stats/all').answer({ books: 11 })
  await second
  // Nothing answers a third request, so this resolves only from the cache.
  expect(await stats.get(all)).toEqual({ books: 11 })
  stats.pick.friend = 'mara'
  await readerChanged.trigger()
  expect([stats.cached(all), stats.pick.friend]).toEqual([null, ''])
})
