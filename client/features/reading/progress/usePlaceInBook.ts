import { computed, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { pageTotal, pageToPercent, percentToPage, progressUnitOf } from '@/utils/reading/progress'

/** A percentage is kept as it was turned: in a thin book several stand for one page. */
export interface GivenPlace { page?: number, percent?: number }

/** Where the reader says they are in a book, in pages or in percent: where it stands, until they turn it. */
export function usePlaceInBook(book: () => UserBook | undefined, knownPage?: () => number | undefined) {
  const given = ref<GivenPlace>({})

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
      const { page, percent } = given.value
      const counted = percent === undefined ? null : percentToPage(percent, total.value)
      return counted ?? page ?? knownPage?.() ?? book()?.progressPage ?? 0
    },
    set: page => { given.value = { page } },
  })
  const percent = computed({
    get: () => given.value.percent ?? pageToPercent(page.value, total.value) ?? book()?.percent ?? 0,
    set: percent => { given.value = { percent } },
  })
  /**
   * What the reader has turned, and nothing else: the book may have been read further on another device. Without any
   * page total, as with most audiobooks, the percentage itself is what counts.
   */
  const turned = computed<GivenPlace>(() => {
    const { page: givenPage, percent } = given.value
    if (percent !== undefined && !total.value) return { percent }
    return givenPage === undefined && percent === undefined ? {} : { page: page.value }
  })

  return { given, page, percent, turned, inPercent }
}
