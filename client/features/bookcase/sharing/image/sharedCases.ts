import type { SkinId } from '@contract/bookcases'
import type { Locale } from '@contract/keys'
import type { ShelfSettings, UserBook } from '@contract/records'
import { buildCases, splitIntoCases, type CasePage } from '@/utils/bookcase/bookcaseCases'
import { caseSlots } from '@/utils/bookcase/bookcaseSlots'
import { filterByPeriod, type ShelfPeriod } from '@/utils/bookcase/shelfPeriods'
import { sortShelfBooks } from '@/utils/bookcase/shelfSorting'
import { isShareable } from '@/utils/books/bookDisplay'

export const imagePeriods = ['month', 'quarter', 'year'] as const satisfies ShelfPeriod[]
export type ImagePeriod = typeof imagePeriods[number]

export interface CaseChoice {
  tab: string
  period: ImagePeriod
  settings: Pick<ShelfSettings, 'sort' | 'caseOrder' | 'showDecor'>
  skin: SkinId
  locale: Locale
  /** Closes the gaps of books from other periods in a manually arranged bookcase. */
  packed: boolean
}

interface SharedCases {
  pages: CasePage[]
  /** Converts the number of a case in the bookcase to its index in the image. */
  pageIndexOf: (caseIndex: number) => number
}

/** Whether the image may show a book. Private books never appear. */
export const mayAppearInImage = (book: UserBook) => !book.private && isShareable(book)

/** Returns the cases for the image. In a manual arrangement, private books leave empty slots, unless it is `packed`. */
export function casesToShare(all: UserBook[], choice: CaseChoice): SharedCases {
  const { tab, period, settings: { sort, caseOrder, showDecor }, skin, locale, packed } = choice
  const shown = all.filter(mayAppearInImage)
  const books = sortShelfBooks(filterByPeriod(shown, tab, period), sort, tab, skin, locale)
  if (sort !== 'manual') {
    const pages = splitIntoCases(books, skin, showDecor, caseOrder, sort)
    return { pages, pageIndexOf: caseIndex => placeIn(pages, caseIndex) }
  }

  const ids = new Set(books.map(({ id }) => id))
  const arranged = buildCases(all, books, skin, showDecor, caseOrder, sort).map(page => ({
    ...page,
    books: page.books.filter(({ book }) => ids.has(book.id)),
    shelves: page.shelves.map(shelf => shelf.filter(({ id }) => ids.has(id))),
  }))
  if (!packed) return { pages: arranged, pageIndexOf: caseIndex => placeIn(arranged, caseIndex) }

  // A manual arrangement ignores the order of cases.
  const pages = splitIntoCases(books, skin, showDecor, 'newest', 'manual')
  const placeOf = (caseIndex: number) => {
    const first = arranged.find(({ index }) => index === caseIndex)?.books[0]?.book.id
    const place = books.findIndex(({ id }) => id === first)
    return placeIn(pages, Math.floor(Math.max(0, place) / caseSlots(skin, showDecor).length))
  }
  return { pages, pageIndexOf: placeOf }
}

/** Returns the index of a case. If it was left out, the next one replaces it, or else the last one. */
function placeIn(pages: readonly CasePage[], caseIndex: number): number {
  const place = pages.findIndex(({ index }) => index >= caseIndex)
  return place < 0 ? pages.length - 1 : place
}
