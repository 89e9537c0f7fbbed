import { computed, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { pageTotal, pageToPercent, percentToPage, progressUnitOf } from '@/utils/progress'

/** Where the reader says they are in a book, in pages or in percent, until it is saved. */
export function usePlaceInBook(book: () => UserBook | undefined) {
  const turnedPage = ref(0)
  /** Kept as it was turned: in a thin book several percentages stand for one page. */
  const turnedPercent = ref<number | null>(null)

  const total = computed(() => {
    const known = book()
    return known ? pageTotal(known) : null
  })
  const inPercent = computed(() => {
    const known = book()
    return known !== undefined && progressUnitOf(known) === 'percent'
  })

  function startAt(page: number) {
    turnedPage.value = page
    turnedPercent.value = null
  }

  const page = computed({
    get() {
      const turned = turnedPercent.value
      return (turned === null ? null : percentToPage(turned, total.value)) ?? turnedPage.value
    },
    set: startAt,
  })
  const percent = computed({
    get: () => turnedPercent.value ?? pageToPercent(page.value, total.value) ?? book()?.percent ?? 0,
    set: value => { turnedPercent.value = value },
  })
  /** Without any page total, as with most audiobooks, the percentage itself is what counts. */
  const loosePercent = computed(() => inPercent.value && !total.value ? percent.value : undefined)

  return { page, percent, inPercent, loosePercent, startAt }
}
