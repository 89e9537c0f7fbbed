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
  /** Closes the gaps between the shared books in a manually arranged bookcase. */
  packed: boolean
}

interface SharedCases {
  cases: CasePage[]
  /** Converts the index of a case in the bookcase to its index in the image. */
  indexInImage: (caseIndex: number) => number
}

/** Whether the image may show a book. Private books never appear. */
export const mayAppearInImage = (book: UserBook) => !book.private && isShareable(book)

/** Returns the cases for the image. In a manual order, omitted books leave empty slots, unless `packed` is set. */
export function casesToShare(allBooks: UserBook[], choice: CaseChoice): SharedCases {
  const { tab, period, settings: { sort, caseOrder, showDecor }, skin, locale, packed } = choice
  const allowedBooks = allBooks.filter(mayAppearInImage)
  const books = sortShelfBooks(filterByPeriod(allowedBooks, tab, period), sort, tab, skin, locale)
  if (sort !== 'manual') return withIndexInImage(splitIntoCases(books, skin, showDecor, caseOrder, sort))

  const originalCases = casesWithGaps(allBooks, books, choice)
  return packed ? casesWithoutGaps(books, originalCases, choice) : withIndexInImage(originalCases)
}

const withIndexInImage = (cases: CasePage[]): SharedCases =>
  ({ cases, indexInImage: caseIndex => nearestCaseIndex(cases, caseIndex) })

/** Keeps the shared books in their slots, and removes all others. */
function casesWithGaps(allBooks: UserBook[], sharedBooks: UserBook[], { settings, skin }: CaseChoice): CasePage[] {
  const { sort, caseOrder, showDecor } = settings
  const sharedIds = new Set(sharedBooks.map(({ id }) => id))
  const isShared = ({ id }: UserBook) => sharedIds.has(id)
  // These cases still contain all of their books, since a manual order gives each book a fixed slot.
  const casesWithSharedBooks = buildCases(allBooks, sharedBooks, skin, showDecor, caseOrder, sort)
  return casesWithSharedBooks.map(({ index, books, shelves }) => ({
    index,
    books: books.filter(({ book }) => isShared(book)),
    shelves: shelves.map(shelf => shelf.filter(isShared)),
  }))
}

/** Closes the gaps between the books. `indexInImage` then finds the first book of a case in its new case. */
function casesWithoutGaps(books: UserBook[], originalCases: CasePage[], { settings, skin }: CaseChoice): SharedCases {
  // Don't reverse the cases, since a manual order ignores the setting for their order.
  const unreversed = 'newest'
  const cases = splitIntoCases(books, skin, settings.showDecor, unreversed, 'manual')
  const slotsPerCase = caseSlots(skin, settings.showDecor).length
  const indexInImage = (originalIndex: number) => {
    const firstBook = originalCases.find(({ index }) => index === originalIndex)?.books[0]?.book
    const bookIndex = books.findIndex(({ id }) => id === firstBook?.id)
    const newCaseIndex = Math.floor(Math.max(0, bookIndex) / slotsPerCase)
    return nearestCaseIndex(cases, newCaseIndex)
  }
  return { cases, indexInImage }
}

/** Finds a case in the image. If the case was left out, the next one is used, or else the last one. */
function nearestCaseIndex(cases: readonly CasePage[], caseIndex: number): number {
  const indexInImage = cases.findIndex(({ index }) => index >= caseIndex)
  return indexInImage < 0 ? cases.length - 1 : indexInImage
}
