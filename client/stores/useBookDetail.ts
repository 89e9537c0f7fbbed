import { computed, ref, shallowRef } from 'vue'
import type { BookCover, BookDetail, Id } from '@contract/records'
import { call } from '@/core/call'
import { staleGuard, latestOnly } from '@/core/latest'
import { booksChanged, workStatusChanged } from './events'
import { useLibraryStore } from './library'

/** All that is known of a work. The reader's own book is the library's, wherever it was put on a shelf or changed. */
export function useBookDetail() {
  const library = useLibraryStore()
  const told = shallowRef<BookDetail | null>(null)
  const ownId = ref<Id | null>(null)

  const detail = computed<BookDetail | null>(() => {
    const myBook = library.books.get(ownId.value ?? '') ?? null
    return told.value && { ...told.value, myBook, myStatus: myBook?.status ?? null, myUserBookId: myBook?.id ?? null }
  })

  const startCall = latestOnly()
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)

  /** What was asked for another work meanwhile neither shows nor fails. */
  async function load(id: Id) {
    const isNewest = startCall()
    if (told.value?.id !== id) told.value = null
    try {
      const answer = await loadFresh(() => call('GET /books/:id', { params: { id } }))
      if (!isNewest()) return
      if (answer.myBook) library.mergeBooks([answer.myBook])
      ownId.value = answer.myBook?.id ?? null
      told.value = answer
    } catch (error) {
      if (isNewest()) throw error
    }
  }

  workStatusChanged.on(({ workId, status, userBookId }) => {
    // A book on its way to the shelf has no record yet.
    if (workId === told.value?.id && (userBookId || !status)) ownId.value = userBookId
  })

  function showCover({ coverUrl, coverTint = null }: BookCover) {
    if (told.value) told.value = { ...told.value, coverUrl, coverTint }
  }

  return { detail, load, showCover }
}
