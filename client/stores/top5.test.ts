/*
 * Tests the top 5 store when saves overlap, fail or follow a change of books, and the recap store
 * when a response covers the wrong period. Lists are written as strings with one letter per book,
 * so an order such as 'ba' can be compared directly.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { BookBrief, Top5List } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { booksChanged } from './events'
import { useRecapStore } from './recap'
import { useTop5Store } from './top5'

const books = (ids: string) => [...ids].map(userBookId => ({ userBookId }) as BookBrief)
/**
 * An empty string stands for a year without a saved list: no books, and saved is false.
 */
const list = (ids: string): Top5List => ({ books: books(ids), candidates: books('abc'), saved: ids !== '' })

beforeEach(() => setActivePinia(createPinia()))

test('the later of two orders of the top 5 wins, and a failed one is rolled back', async () => {
  const server = fakeServer({ 'GET /top5/2025': list('') })
  const top5 = useTop5Store()
  const shown = () => top5.lists[2025]?.books.map(({ userBookId }) => userBookId).join('')
  await top5.load(2025)

  // Both saves start before either is answered, so the second order is shown immediately.
  const [first, second] = [top5.save(2025, books('ab')), top5.save(2025, books('ba'))]
  expect(shown()).toBe('ba')
  await flushPromises()
  server.call('PUT /top5/2025').answer(list('ab'))
  await first
  // The answer to the first save must not replace the newer order that is still pending.
  expect(shown()).toBe('ba')
  await flushPromises()
  expect(server.call('PUT /top5/2025').body).toEqual({ userBookIds: ['b', 'a'] })
  server.call('PUT /top5/2025').refuse('internal', 500)
  await expect(second).rejects.toMatchObject({ code: 'internal' })
  // The rollback goes to 'ab', which the server confirmed meanwhile, not to the empty list from
  // before both saves.
  expect(shown()).toBe('ab')
})

test('a list stays visible after a change of books until the next load', async () => {
  const server = fakeServer({ 'GET /top5/2025': list('') })
  const top5 = useTop5Store()
  await top5.load(2025)
  await booksChanged.trigger()
  expect(top5.lists[2025]).toEqual(list(''))
  server.rules['GET /top5/2025'] = list('a')
  await top5.load(2025)
  expect(top5.lists[2025]).toEqual(list('a'))
})

test('rejects a recap of another period than the requested one', async () => {
  // The response has no start date although one was requested, so the store rejects it and keeps
  // nothing.
  const recap = { date: '2025-03-09', from: null, minutes: 20 }
  fakeServer({ 'GET /recap?date=2025-03-09&today=2025-03-10&from=2025-03-03': recap })
  const store = useRecapStore()
  await expect(store.load('2025-03-09', '2025-03-10', '2025-03-03')).rejects.toThrow('recap period not supported')
  expect(store.days).toEqual({})
})
