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
  /** Converts the index of a case in the bookcase to its index in the image. */
  pageIndexOf: (caseIndex: number) => number
}

/** Whether the image may show a book. Private books never appear. */
export const mayAppearInImage = (book: UserBook) => !book.private && isShareable(book)

/** Returns the cases for the image. In a manual order, hidden books leave empty slots, unless `packed` is set. */
export function casesToShare(allBooks: UserBook[], choice: CaseChoice): SharedCases {
  const { tab, period, settings: { sort, caseOrder, showDecor }, skin, locale, packed } = choice
  const allowedBooks = allBooks.filter(mayAppearInImage)
  const books = sortShelfBooks(filterByPeriod(allowedBooks, tab, period), sort, tab, skin, locale)
  if (sort !== 'manual') return withPageIndex(splitIntoCases(books, skin, showDecor, caseOrder, sort))

  const pagesWithGaps = keepSlots(allBooks, books, choice)
  return packed ? closeGaps(books, pagesWithGaps, choice) : withPageIndex(pagesWithGaps)
}

const withPageIndex = (pages: CasePage[]): SharedCases =>
  ({ pages, pageIndexOf: caseIndex => nearestPageIndex(pages, caseIndex) })

/** Keeps the given books in their slots, and removes all others. */
function keepSlots(allBooks: UserBook[], books: UserBook[], { settings, skin }: CaseChoice): CasePage[] {
  const { sort, caseOrder, showDecor } = settings
  const ids = new Set(books.map(({ id }) => id))
  return buildCases(allBooks, books, skin, showDecor, caseOrder, sort).map(page => ({
    ...page,
    books: page.books.filter(({ book }) => ids.has(book.id)),
    shelves: page.shelves.map(shelf => shelf.filter(({ id }) => ids.has(id))),
  }))
}

/** Closes the gaps between the books. `pageIndexOf` then finds the first book of a case in its new case. */
function closeGaps(books: UserBook[], pagesWithGaps: CasePage[], { settings, skin }: CaseChoice): SharedCases {
  // Don't reverse the cases, since a manual order ignores the setting for their order.
  const pages = splitIntoCases(books, skin, settings.showDecor, 'newest', 'manual')
  const slotsPerCase = caseSlots(skin, settings.showDecor).length
  const pageIndexOf = (caseIndex: number) => {
    const firstBook = pagesWithGaps.find(({ index }) => index === caseIndex)?.books[0]?.book
    const bookIndex = books.findIndex(({ id }) => id === firstBook?.id)
    const newCaseIndex = Math.floor(Math.max(0, bookIndex) / slotsPerCase)
    return nearestPageIndex(pages, newCaseIndex)
  }
  return { pages, pageIndexOf }
}

/** Returns the index of a case in `pages`. If the case was left out, the next one is used, or else the last one. */
function nearestPageIndex(pages: readonly CasePage[], caseIndex: number): number {
  const pageIndex = pages.findIndex(({ index }) => index >= caseIndex)
  return pageIndex < 0 ? pages.length - 1 : pageIndex
}
