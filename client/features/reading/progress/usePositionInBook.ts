import { computed, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { pageTotal, pageToPercent, percentToPage, progressUnitOf } from '@/utils/reading/progress'

/** A percentage is kept as it was turned: in a thin book several stand for one page. */
export interface EnteredPosition { page?: number, percent?: number }

/** Where the reader says they are in a book, in pages or in percent: where it stands, until they turn it. */
export function usePositionInBook(book: () => UserBook | undefined, savedPage?: () => number | undefined) {
  const enteredPosition = ref<EnteredPosition>({})

  const total = computed(() => {
    const loadedBook = book()
    return loadedBook ? pageTotal(loadedBook) : null
  })
  const inPercent = computed(() => {
    const loadedBook = book()
    return loadedBook !== undefined && progressUnitOf(loadedBook) === 'percent'
  })

  const page = computed({
    get() {
      const { page, percent } = enteredPosition.value
      const pageAtPercent = percent === undefined ? null : percentToPage(percent, total.value)
      return pageAtPercent ?? page ?? savedPage?.() ?? book()?.progressPage ?? 0
    },
    set: page => { enteredPosition.value = { page } },
  })
  const percent = computed({
    get: () => enteredPosition.value.percent ?? pageToPercent(page.value, total.value) ?? book()?.percent ?? 0,
    set: percent => { enteredPosition.value = { percent } },
  })
  /**
   * What the reader has turned, and nothing else: the book may have been read further on another device. Without any
   * page total, as with most audiobooks, the percentage itself is what counts.
   */
  const changedPosition = computed<EnteredPosition>(() => {
    const { page: enteredPage, percent } = enteredPosition.value
    if (enteredPage === undefined && percent === undefined) return {}
    return percent !== undefined && !total.value ? { percent } : { page: page.value }
  })

  return { enteredPosition, page, percent, changedPosition, inPercent }
}
