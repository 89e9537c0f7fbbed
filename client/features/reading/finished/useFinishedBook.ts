import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { useBookErrorHandler } from '../sheet/useBookErrorHandler'
import { finishedLine } from './finishedTexts'

/** A book that has just been finished: which one of the year it is, and what it earned. */
export function useFinishedBook(userBookId: Id) {
  const { t } = useTranslate()
  const ui = useUiStore()
  const handleBookError = useBookErrorHandler()
  const library = useLibraryStore()

  const book = computed(() => library.books.get(userBookId))
  /** They are news only once. */
  const badges = library.finishBadges[userBookId] ?? []
  delete library.finishBadges[userBookId]

  const today = dayKey()
  const hasFreshCount = ref(false)
  /** Before the books have been counted anew it only keeps its place: it would be one too low. */
  const line = computed(() => book.value && library.home ? finishedLine(book.value, library.home, today, t) : [])

  async function refetch() {
    await library.get(userBookId, true)
    await library.loadHome()
    hasFreshCount.value = true
  }
  const loadBook = () => refetch().catch(handleBookError)
  useAutoRefetch(refetch)

  const rate = (rating: number) => library.patch(userBookId, { rating }).catch(ui.apiError)

  return { book, badges, line, hasFreshCount, loadBook, rate }
}
