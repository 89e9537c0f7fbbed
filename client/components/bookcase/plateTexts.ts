import type { Locale, ShelfSort } from '@contract/keys'
import type { Id } from '@contract/records'
import type { useTranslate } from '@/i18n'
import { caseDateLabel, withoutIds, type CasePage } from '@/utils/bookcase/bookcaseCases'

interface PlateTextOptions {
  tab: string
  sort: ShelfSort
  locale: Locale
  t: ReturnType<typeof useTranslate>['t']
  /** Ids of hidden books, which don't count. */
  hiddenIds?: ReadonlySet<Id> | null
}

/** Returns the texts of all name plates: the number of books and their months, or null for an empty shelf. */
export function plateTexts(
  pages: readonly CasePage[], { tab, sort, locale, t, hiddenIds }: PlateTextOptions,
): (string | null)[][] {
  return mapLazily(pages, ({ shelves }) => shelves.map(booksOnShelf => {
    const visibleBooks = withoutIds(booksOnShelf, hiddenIds)
    if (visibleBooks.length === 0) return null
    const count = t('kast.books', visibleBooks.length)
    const month = caseDateLabel(visibleBooks, tab, sort, locale)
    return month ? t('kast.plate', { month, books: count }) : count
  }))
}

/** Computes each entry when it is first read, since only a few of possibly hundreds of cases are rendered. */
function mapLazily<Item, Result>(items: readonly Item[], compute: (item: Item) => Result): Result[] {
  const results: Result[] = new Array(items.length)
  items.forEach((item, index) => {
    let result: Result | undefined
    Object.defineProperty(results, index, { get: () => result ??= compute(item), enumerable: true })
  })
  return results
}
