import type { Locale, ShelfSort } from '@contract/keys'
import type { Id } from '@contract/records'
import type { useTranslate } from '@/i18n'
import { caseDateLabel, withoutIds, type CasePage } from '@/utils/bookcase/bookcaseCases'

interface PlateTexts {
  tab: string
  sort: ShelfSort
  locale: Locale
  t: ReturnType<typeof useTranslate>['t']
  /** Books that stand there unseen. */
  dim?: ReadonlySet<Id> | null
}

/** What the plates under the shelves say, case by case: how many books, and from when; null under an empty shelf. */
export function plateTexts(pages: readonly CasePage[], { tab, sort, locale, t, dim }: PlateTexts): (string | null)[][] {
  return lazily(pages, ({ shelves }) => shelves.map(shelf => {
    const shown = withoutIds(shelf, dim)
    if (shown.length === 0) return null
    const books = t('kast.books', shown.length)
    const month = caseDateLabel(shown, tab, sort, locale)
    return month ? t('kast.plate', { month, books }) : books
  }))
}

/** Works out an entry when it is first read: thousands of books fill hundreds of cases, of which three are drawn. */
function lazily<Item, Result>(items: readonly Item[], make: (item: Item) => Result): Result[] {
  const results: Result[] = new Array(items.length)
  items.forEach((item, index) => {
    let result: Result | undefined
    Object.defineProperty(results, index, { get: () => result ??= make(item), enumerable: true })
  })
  return results
}
