// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { fakeServer, settled } from '@/testing/fakeServer'
import { useKastBook } from './useKastBook'

test('a book that is made private stays so while its shelf is loaded again, and only a refusal takes it back', async () => {
  setActivePinia(createPinia())
  const server = fakeServer()
  const loaded = () => ({ id: 'a', private: false, coverColor: null, book: { title: 'A', authors: [] } }) as unknown as UserBook
  const book = ref(loaded())
  const { isPrivate } = useKastBook(book)
  isPrivate.value = true
  await settled()

  book.value = loaded()
  await nextTick()
  expect(isPrivate.value).toBe(true)
  server.call('PUT /library/a/private').answer()
  await settled()
  expect(isPrivate.value).toBe(true)

  isPrivate.value = false
  isPrivate.value = true
  isPrivate.value = false
  await settled()
  expect(server.calls, 'one after the other').toHaveLength(2)
  for (let left = 3; left > 0; left--) {
    server.call('PUT /library/a/private').refuse('server_error', 500)
    await settled()
  }
  expect(isPrivate.value).toBe(true)
})
