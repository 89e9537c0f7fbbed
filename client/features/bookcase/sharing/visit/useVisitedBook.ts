import { ref } from 'vue'
import type { Book } from '@contract/records'
import { useTopicWarnings } from '@/components/composables/useTopicWarnings'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

/** Adds a book to the visitor's TBR, and stores its new status, which is shown if the book is selected again. */
export function useAddToTbr() {
  const library = useLibraryStore()
  const ui = useUiStore()
  const { warnAfterAdding } = useTopicWarnings()

  return async (book: Book) => {
    try {
      const added = await library.add(book.id, 'tbr')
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
  const addAndUpdateStatus = useAddToTbr()

  const description = ref<string | null>()
  async function loadDescriptionAndWarnings() {
    const details = await call('GET /books/:id', { params: { id: book.id } })
    description.value = details.description
    book.avoid = details.avoid
  }
  loadDescriptionAndWarnings().catch(ignoreApiError)

  const status = ref(book.myStatus)
  const { busy: adding, run: add } = useAction(async () => {
    await addAndUpdateStatus(book)
    status.value = book.myStatus
  })

  return { description, status, adding, add }
}
