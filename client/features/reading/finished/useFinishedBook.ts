import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { useBookErrorHandler } from '../sheet/useBookErrorHandler'
import { yearProgressTexts } from './finishedTexts'

/** Loads a finished book, its number among the year's books, and the badges that it earned. */
export function useFinishedBook(userBookId: Id) {
  const { t } = useTranslate()
  const ui = useUiStore()
  const handleBookError = useBookErrorHandler()
  const library = useLibraryStore()

  const book = computed(() => library.books.get(userBookId))
  const badges = library.finishBadges[userBookId] ?? []
  // Don't show the new badges again.
  delete library.finishBadges[userBookId]

  const today = dayKey()
  const isBookCountFresh = ref(false)
  /** Stays invisible until home is loaded again, since the previous count of books lacks this one. */
  const yearTexts = computed(() =>
    book.value && library.home ? yearProgressTexts(book.value, library.home, today, t) : [])

  async function refetch() {
    await library.refetch(userBookId)
    await library.loadHome()
    isBookCountFresh.value = true
  }
  const loadBook = () => refetch().catch(handleBookError)
  useAutoRefetch(refetch)

  const rate = (rating: number) => library.patch(userBookId, { rating }).catch(ui.apiError)

  return { book, badges, yearTexts, isBookCountFresh, loadBook, rate }
}
