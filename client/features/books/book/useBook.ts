import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { bookRemoved } from '@/stores/events'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useBookDetail } from '@/stores/useBookDetail'
import { pageColour } from './bookTexts'

/** Loads the details of a book. Until then, its data comes from the reader's library. */
export function useBook(id: Id) {
  const ui = useUiStore()
  const library = useLibraryStore()

  const { detail, load: loadDetail, showCover } = useBookDetail()
  const failed = ref(false)

  async function load(reportError = ui.apiError) {
    failed.value = false
    try {
      await loadDetail(id)
    } catch (error) {
      failed.value = true
      reportError(error)
    }
  }

  function refetch() {
    const isBookShown = !!detail.value
    return isBookShown ? loadDetail(id) : load(ui.reportErrorQuietly)
  }
  useAutoRefetch(refetch)

  const userBook = computed(() => {
    if (detail.value) return detail.value.myBook
    const [latestReading = null] = library.readingsOf(id)
    return latestReading
  })
  const book = computed(() => detail.value ?? userBook.value?.book ?? null)
  const colour = computed(() => book.value && pageColour(book.value.title, userBook.value?.coverColor))

  bookRemoved.on(({ userBookId }) => {
    // Removing a reading can also delete the review or bring back an earlier reading, so reload the book.
    if (detail.value?.myBook?.id === userBookId) loadDetail(id).catch(ui.reportErrorQuietly)
  })

  return { detail, failed, load, userBook, book, colour, showCover }
}
