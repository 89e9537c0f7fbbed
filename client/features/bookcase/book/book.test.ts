// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { UserBook } from '@contract/records'
import { useShelfStore } from '@/stores/bookcase'
import { fakeServer, settled } from '@/testing/fakeServer'
import { useKastBook } from './useKastBook'

test('a book that is made private stays so while its shelf is loaded again, and only a refusal takes it back', async () => {
  setActivePinia(createPinia())
  const book = { id: 'a', status: 'tbr', private: false, book: { id: 'work', title: 'A', authors: [] } }
  const server = fakeServer({ 'GET /shelf/books?tab=tbr': { items: [book], counts: {} } })
  const shelf = useShelfStore()
  await shelf.loadTab('tbr')
  const { isPrivate } = useKastBook(() => shelf.tabs.tbr?.[0] as UserBook)
  isPrivate.value = true
  await shelf.loadTab('tbr')
  expect(isPrivate.value).toBe(true)
  server.call('PUT /library/a/private').answer()
  await settled()
  expect(isPrivate.value).toBe(true)

  isPrivate.value = false
  isPrivate.value = true
  isPrivate.value = false
  await settled()
  const sent = () => server.names().filter(name => name === 'PUT /library/a/private').length
  expect(sent(), 'one after the other').toBe(2)
  for (let left = 3; left > 0; left--) {
    server.call('PUT /library/a/private').refuse('server_error', 500)
    await settled()
  }
  expect(isPrivate.value).toBe(true)
})
