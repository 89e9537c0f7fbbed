/*
 * Adds a book to a shelf optimistically: the new shelf is shown before the request, then replaced
 * by the server's answer or rolled back.
 */
import { ref } from 'vue'
import type { Status } from '@contract/keys'
import type { Book } from '@contract/records'
import { workStatusChanged } from '@/stores/events'
import { useLibraryStore, type NewBookDetails } from '@/stores/library'
import { useUiStore } from '@/stores/ui'

/** State of the sheet for adding a work to a shelf. The sheet is open while there is a book to add. */
export function useAddToShelf({ scanned = false } = {}) {
  const library = useLibraryStore()
  const ui = useUiStore()
  const bookToAdd = ref<Book | null>(null)

  const open = (book: Book) => { bookToAdd.value = book }
  const close = () => { bookToAdd.value = null }

  async function addToShelf(status: Status, details?: NewBookDetails) {
    // Kept in a variable, since close empties the ref while the book is still needed after the
    // request.
    const book = bookToAdd.value
    if (!book) return
    close()

    // Has to be read before the first showLibraryState, which overwrites both fields.
    const previousState = { status: book.myStatus, userBookId: book.myUserBookId }
    const showLibraryState = (state: typeof previousState) => {
      book.myStatus = state.status
      book.myUserBookId = state.userBookId
      workStatusChanged.trigger({ workId: book.id, ...state })
    }
    // The id is known only from the server's answer, so it is null until then.
    showLibraryState({ status, userBookId: null })
    try {
      const addedBook = await library.add(book.id, status, scanned, { title: book.title, ...details })
      showLibraryState({ status: addedBook.status, userBookId: addedBook.id })
    } catch (error) {
      // Triggers the event again, so that listeners get the previous state as well.
      showLibraryState(previousState)
      ui.apiError(error)
    }
  }

  return { target: bookToAdd, open, close, pick: addToShelf }
}
