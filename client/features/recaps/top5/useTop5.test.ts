// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import type { BookBrief } from '@contract/records'
import { useTop5Store } from '@/stores/top5'
import { fakeServer } from '@/testing/fakeServer'
import { useTop5 } from './useTop5'

test('adding a favourite keeps those from another device, and is retried after a lost response', async () => {
  setActivePinia(createPinia())
  // Makes a server answer with one book per letter, so `ab` stands for the books `a` and `b`.
  const listOf = (ids: string) => {
    const books = [...ids].map(userBookId => ({ userBookId, title: userBookId }) as BookBrief)
    return { books, candidates: books, saved: true }
  }
  const server = fakeServer({ 'GET /top5/2025': listOf('a') })
  // Fills the store first, so that the composable starts with a cached list.
  await useTop5Store().load(2025)

  // From now on the server also has `b`, as if another device had added it.
  server.rules['GET /top5/2025'] = listOf('ab')
  const top5 = effectScope().run(() => useTop5(() => 2025))
  expect(top5?.books.value, 'cached books are shown at once').toHaveLength(1)
  await flushPromises()
  // Not awaited, since the save can't finish before the test has answered its request.
  void top5?.placeBook(listOf('c').books[0] as BookBrief, null)
  server.call('PUT /top5/2025').dropConnection()
  await flushPromises()
  // The test doesn't place the book again, so this second request is the automatic retry.
  const sentAgain = server.call('PUT /top5/2025')
  expect(sentAgain.body).toEqual({ userBookIds: ['a', 'b', 'c'] })
  sentAgain.answer(listOf('abc'))
  await flushPromises()
  expect(top5?.books.value).toHaveLength(3)
})
