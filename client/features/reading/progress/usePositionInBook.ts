import { computed, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { pageTotal, pageToPercent, percentToPage, progressUnitOf } from '@/utils/reading/progress'

/** A percentage is kept as it was turned: in a thin book several stand for one page. */
export interface EnteredPosition { page?: number, percent?: number }

/** Where the reader says they are in a book, in pages or in percent: where it stands, until they turn it. */
export function usePositionInBook(book: () => UserBook | undefined, knownPage?: () => number | undefined) {
  const enteredPosition = ref<EnteredPosition>({})

  const total = computed(() => {
    const known = book()
    return known ? pageTotal(known) : null
  })
  const inPercent = computed(() => {
    const known = book()
    return known !== undefined && progressUnitOf(known) === 'percent'
  })

  const page = computed({
    get() {
      const { page, percent } = enteredPosition.value
      const counted = percent === undefined ? null : percentToPage(percent, total.value)
      return counted ?? page ?? knownPage?.() ?? book()?.progressPage ?? 0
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
    const { page: givenPage, percent } = enteredPosition.value
    if (percent !== undefined && !total.value) return { percent }
    return givenPage === undefined && percent === undefined ? {} : { page: page.value }
  })

  return { enteredPosition, page, percent, changedPosition, inPercent }
}
