import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fakeServer } from '@/testing/fakeServer'
import { bookRemoved, readerChanged } from './channel'
import { useStatsStore } from './stats'

beforeEach(() => setActivePinia(createPinia()))

test('an answer that a removal has made wrong is not kept', async () => {
  const server = fakeServer()
  const stats = useStatsStore()
  const first = stats.get('/stats/all')
  await bookRemoved.trigger({ userBookId: 'emma', workId: null })
  server.call('GET /stats/all').answer({ books: 12 })
  expect(await first).toEqual({ books: 12 })
  expect(stats.cached('/stats/all')).toBeNull()

  const second = stats.get('/stats/all')
  server.call('GET /stats/all').answer({ books: 11 })
  await second
  expect(await stats.get('/stats/all')).toEqual({ books: 11 })
  stats.pick.friend = 'mara'
  await readerChanged.trigger()
  expect([stats.cached('/stats/all'), stats.pick.friend]).toEqual([null, ''])
})
