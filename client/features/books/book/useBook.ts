import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { bookRemoved } from '@/stores/events'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useBookDetail } from '@/stores/useBookDetail'
import { pageColour } from './bookTexts'

/** One work with all that is known of it, and until that arrives, what the reader's own shelves know. */
export function useBook(id: Id) {
  const ui = useUiStore()
  const library = useLibraryStore()

  const { detail, load: loadDetail, showCover } = useBookDetail()
  const failed = ref(false)

  async function load(report = ui.apiError) {
    failed.value = false
    try {
      await loadDetail(id)
    } catch (error) {
      failed.value = true
      report(error)
    }
  }

  useAutoRefetch(() => detail.value ? loadDetail(id) : load(ui.refreshError))

  const userBook = computed(() => detail.value ? detail.value.myBook : library.readingsOf(id)[0] ?? null)
  const book = computed(() => detail.value ?? userBook.value?.book ?? null)
  const colour = computed(() => book.value && pageColour(book.value.title, userBook.value?.coverColor))

  bookRemoved.on(({ userBookId }) => {
    // Its review has gone with it, and of a book read more than once, the reading before this one is still there.
    if (detail.value?.myBook?.id === userBookId) loadDetail(id).catch(ui.refreshError)
  })

  return { detail, failed, load, userBook, book, colour, showCover }
}
