import { computed, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { pageTotal, pageToPercent, percentToPage, progressUnitOf } from '@/utils/reading/progress'

/** The position as the reader entered it. A percentage isn't converted to a page, which would be less exact. */
export interface EnteredPosition { page?: number, percent?: number }

/** Holds the position in a book, as a page and a percentage: the saved one until the reader enters another. */
export function usePositionInBook(book: () => UserBook | undefined, savedPage?: () => number | undefined) {
  const enteredPosition = ref<EnteredPosition>({})

  const loadedBook = computed(book)
  const total = computed(() => loadedBook.value ? pageTotal(loadedBook.value) : null)
  const inPercent = computed(() => loadedBook.value !== undefined && progressUnitOf(loadedBook.value) === 'percent')

  const page = computed({
    get() {
      const { page: enteredPage, percent: enteredPercent } = enteredPosition.value
      const pageAtPercent = enteredPercent === undefined ? null : percentToPage(enteredPercent, total.value)
      const currentPage = savedPage?.() ?? loadedBook.value?.progressPage ?? 0
      return pageAtPercent ?? enteredPage ?? currentPage
    },
    set: newPage => { enteredPosition.value = { page: newPage } },
  })
  const percent = computed({
    get() {
      const percentAtPage = pageToPercent(page.value, total.value)
      return enteredPosition.value.percent ?? percentAtPage ?? loadedBook.value?.percent ?? 0
    },
    set: newPercent => { enteredPosition.value = { percent: newPercent } },
  })
  /**
   * The position to save. It is empty unless the reader has entered one, since another device may have saved a later
   * one. It is a percentage only if the page total is unknown, as with most audiobooks.
   */
  const changedPosition = computed<EnteredPosition>(() => {
    const { page: enteredPage, percent: enteredPercent } = enteredPosition.value
    if (enteredPage === undefined && enteredPercent === undefined) return {}
    const canOnlySavePercent = enteredPercent !== undefined && !total.value
    return canOnlySavePercent ? { percent: enteredPercent } : { page: page.value }
  })

  return { enteredPosition, page, percent, changedPosition, inPercent }
}
