import { ref } from 'vue'
import type { Status } from '@contract/keys'
import type { Book } from '@contract/records'
import { workStatusChanged } from '@/stores/events'
import { useLibraryStore, type NewBookDetails } from '@/stores/library'
import { useUiStore } from '@/stores/ui'

/** State of the sheet for adding a work to a shelf. It is open while there is a target. */
export function useAddToShelf({ scanned = false } = {}) {
  const library = useLibraryStore()
  const ui = useUiStore()
  const target = ref<Book | null>(null)

  const open = (book: Book) => { target.value = book }
  const close = () => { target.value = null }

  async function pick(status: Status, details?: NewBookDetails) {
    const book = target.value
    if (!book) return
    close()

    const previousShelf = { status: book.myStatus, userBookId: book.myUserBookId }
    const showOnShelf = (shelf: typeof previousShelf) => {
      book.myStatus = shelf.status
      book.myUserBookId = shelf.userBookId
      workStatusChanged.trigger({ workId: book.id, ...shelf })
    }
    showOnShelf({ status, userBookId: null })
    try {
      const addedBook = await library.add(book.id, status, scanned, { title: book.title, ...details })
      showOnShelf({ status: addedBook.status, userBookId: addedBook.id })
    } catch (error) {
      showOnShelf(previousShelf)
      ui.apiError(error)
    }
  }

  return { target, open, close, pick }
}
