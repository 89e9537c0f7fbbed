import { ref } from 'vue'
import type { Book } from '@contract/records'
import { useTopicWarnings } from '@/components/composables/useTopicWarnings'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

/** Adds books of a shared bookcase to the visitor's TBR. */
export function useAddToTbr() {
  const library = useLibraryStore()
  const ui = useUiStore()
  const { warnAfterAdding } = useTopicWarnings()

  return async (book: Book) => {
    try {
      const added = await library.add(book.id, 'tbr')
      // Show the new status if the book is selected again.
      Object.assign(book, { myStatus: added.status, myUserBookId: added.id })
      ui.toast('sharecase.book.added', 'info')
      warnAfterAdding(book)
    } catch (error) {
      ui.apiError(error)
    }
  }
}

/** Description of a book in a shared bookcase, and its status in the visitor's library. */
export function useVisitedBook(book: Book) {
  const addToTbr = useAddToTbr()

  const description = ref<string | null>()
  call('GET /books/:id', { params: { id: book.id } })
    .then(({ description: loadedDescription, avoid: warningTopics }) => {
      description.value = loadedDescription
      book.avoid = warningTopics
    }).catch(ignoreApiError)

  const status = ref(book.myStatus)
  const { busy: adding, run: add } = useAction(async () => {
    await addToTbr(book)
    status.value = book.myStatus
  })

  return { description, status, adding, add }
}
