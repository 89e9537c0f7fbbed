import { computed, ref, shallowRef } from 'vue'
import type { BookCover, BookDetail, Id } from '@contract/records'
import { call } from '@/core/call'
import { staleGuard, latestOnly } from '@/core/latest'
import { booksChanged, workStatusChanged } from './events'
import { useLibraryStore } from './library'

/** The details of a work. The reader's own book comes from the library store, so it is always up to date. */
export function useBookDetail() {
  const library = useLibraryStore()
  const loaded = shallowRef<BookDetail | null>(null)
  const ownBookId = ref<Id | null>(null)

  const detail = computed<BookDetail | null>(() => {
    const myBook = library.books.get(ownBookId.value ?? '') ?? null
    if (!loaded.value) return null
    return { ...loaded.value, myBook, myStatus: myBook?.status ?? null, myUserBookId: myBook?.id ?? null }
  })

  const startCall = latestOnly()
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)

  /** Loads a work. If another one is requested in the meantime, the response or error is ignored. */
  async function load(id: Id) {
    const isNewest = startCall()
    if (loaded.value?.id !== id) loaded.value = null
    try {
      const book = await loadFresh(() => call('GET /books/:id', { params: { id } }))
      if (!isNewest()) return
      if (book.myBook) library.mergeBooks([book.myBook])
      ownBookId.value = book.myBook?.id ?? null
      loaded.value = book
    } catch (error) {
      if (isNewest()) throw error
    }
  }

  workStatusChanged.on(({ workId, status, userBookId }) => {
    const isStillBeingAdded = status && !userBookId
    if (workId === loaded.value?.id && !isStillBeingAdded) ownBookId.value = userBookId
  })

  function showCover({ coverUrl, coverTint = null }: BookCover) {
    if (loaded.value) loaded.value = { ...loaded.value, coverUrl, coverTint }
  }

  return { detail, load, showCover }
}
