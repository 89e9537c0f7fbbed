/*
 * Takes one book through a refused and then an accepted save, and checks the object passed to
 * open, which is changed in place.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Book } from '@contract/records'
import { workStatusChanged } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useAddToShelf } from './useAddToShelf'

beforeEach(() => setActivePinia(createPinia()))

test('the new shelf of a book is shown at once, and the previous one again if saving fails', async () => {
  const server = fakeServer()
  const marked = vi.fn()
  workStatusChanged.on(marked)
  const { target, open, pick } = useAddToShelf()
  const book = { id: 'work', myStatus: null, myUserBookId: null } as unknown as Book

  open(book)
  // Not awaited, so that the next lines see the state during the request: the sheet is closed and
  // the shelf already changed.
  const failing = pick('tbr')
  expect(target.value).toBeNull()
  expect(book.myStatus).toBe('tbr')
  server.call('POST /library').refuse('internal', 500)
  await failing
  expect(book).toMatchObject({ myStatus: null, myUserBookId: null })
  expect(useUiStore().toasts).toMatchObject([{ key: 'errors.internal' }])

  // The first pick closed the sheet, and pick does nothing without a book, so open it again.
  open(book)
  const adding = pick('read', { finishedOn: '2025-03-07' })
  expect(server.call('POST /library').body).toMatchObject({ bookId: 'work', status: 'read', finishedOn: '2025-03-07' })
  // scanned was left at its default of false, and the request then omits the field.
  expect(server.call('POST /library').body).not.toHaveProperty('scanned')
  server.call('POST /library').answer({ id: 'mine', status: 'read', book: { id: 'work' } })
  await adding
  await flushPromises()
  expect(book).toMatchObject({ myStatus: 'read', myUserBookId: 'mine' })
  // Earlier states are reported to the listener too, so only the last call has the id 'mine'.
  expect(marked).toHaveBeenLastCalledWith({ workId: 'work', status: 'read', userBookId: 'mine' })
})
