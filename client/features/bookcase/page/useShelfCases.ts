import { storeToRefs } from 'pinia'
import { computed, toRaw, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { plateTexts } from '@/components/bookcase/plateTexts'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { buildCases, shelfTotals } from '@/utils/bookcase/bookcaseCases'
import { filterByPeriod, type ShelfPeriod } from '@/utils/bookcase/shelfPeriods'
import { sortShelfBooks } from '@/utils/bookcase/shelfSorting'

/** Returns the books of a shelf, sorted and divided into cases. */
export function useShelfCases(tab: Readonly<Ref<string>>, period: Readonly<Ref<ShelfPeriod>>) {
  const { tabs, current, skin } = storeToRefs(useShelfStore())
  const { t, locale } = useTranslate()

  // Read each setting separately, so that changes of other settings don't sort the books again.
  const sort = computed(() => current.value.sort)
  const caseOrder = computed(() => current.value.caseOrder)
  const showDecor = computed(() => current.value.showDecor)

  const allBooks = computed(() => tabs.value[tab.value] ?? [])
  const sortedBooks = computed(() =>
    sortShelfBooks(allBooks.value, sort.value, tab.value, skin.value, locale.value))
  const visibleBooks = computed(() => filterByPeriod(sortedBooks.value, tab.value, period.value))
  const hiddenIds = computed(() => idsOfHiddenBooks(allBooks.value, visibleBooks.value))

  const pages = computed(() =>
    buildCases(allBooks.value, visibleBooks.value, skin.value, showDecor.value, caseOrder.value, sort.value))
  const plates = computed(() => {
    const options = { tab: tab.value, sort: sort.value, locale: locale.value, t, hiddenIds: hiddenIds.value }
    return plateTexts(pages.value, options)
  })
  const totals = computed(() => shelfTotals(visibleBooks.value.map(toRaw)))

  return { all: allBooks, sorted: sortedBooks, visible: visibleBooks, dim: hiddenIds, pages, plates, sum: totals }
}

/** Returns the ids of the books from other periods, if any. In a manual order, they keep their slots. */
function idsOfHiddenBooks(allBooks: readonly UserBook[], visibleBooks: readonly UserBook[]): ReadonlySet<Id> | null {
  if (visibleBooks.length === allBooks.length) return null
  const visibleIds = new Set(visibleBooks.map(book => toRaw(book).id))
  return new Set(allBooks.map(book => toRaw(book).id).filter(id => !visibleIds.has(id)))
}
