import { ref } from 'vue'
import type { BookDetail, Id } from '@contract/records'
import { apiRequest } from '@/core/api'
import { freshAnswers } from '@/core/latest'
import { booksChanged, workMarked } from '@/stores/channel'
import { useLibraryStore } from '@/stores/library'

/** All that is known of a work. It hears of it when the reader puts the work on a shelf, here or in a list. */
export function useBookDetail() {
  const library = useLibraryStore()
  const detail = ref<BookDetail | null>(null)

  const { ask, outdate } = freshAnswers()
  booksChanged.on(outdate)
  const load = (id: Id) => ask(() => apiRequest<BookDetail>(`/books/${encodeURIComponent(id)}`))

  workMarked.on(({ workId, userBookId }) => {
    const added = userBookId && library.books[userBookId]
    if (added && detail.value?.id === workId) detail.value.myBook = added
  })

  return { detail, load }
}
