import type { SkinId } from '@contract/bookcases'
import { addMonths } from '@contract/days'
import type { CaseOrder, Locale, ShelfSort } from '@contract/keys'
import type { Id, UserBook } from '@contract/records'
import { manualSlotOrder, type FlatLayout } from '@contract/shelfLayout'
import { monthName } from '../dates/dateTexts'
import { capitalizeFirst } from '../texts/capitals'
import { caseSlots, shelfOfSlot } from './bookcaseSlots'
import { shelfDateKey } from './shelfPeriods'

/** A book in one of the fifteen slots of a case. */
export interface PlacedBook {
  book: UserBook
  slot: number
}

/** One case with its books. */
export interface CasePage {
  /** Number of the case, from 0. */
  index: number
  books: PlacedBook[]
  /** The same books by shelf, from top to bottom. */
  shelves: UserBook[][]
}

/**
 * Distributes the books over cases. Without books, there is one empty case. In a manually arranged bookcase, each book
 * keeps its slot, and cases without visible books are left out.
 */
export function buildCases(
  allBooks: readonly UserBook[], visibleBooks: readonly UserBook[], skin: SkinId, showDecor: boolean,
  caseOrder: CaseOrder, sort: ShelfSort,
): CasePage[] {
  const keepsSlots = sort === 'manual' && visibleBooks.length > 0
  if (!keepsSlots) return splitIntoCases(visibleBooks, skin, showDecor, caseOrder, sort)

  const filledCases = manualCases(manualSlotOrder(allBooks), skin, showDecor).filter(({ books }) => books.length > 0)
  const hasHiddenBooks = visibleBooks.length < allBooks.length
  if (!hasHiddenBooks) return filledCases
  const visibleIds = new Set(visibleBooks.map(({ id }) => id))
  const hasVisibleBook = ({ books }: CasePage) => books.some(({ book }) => visibleIds.has(book.id))
  return filledCases.filter(hasVisibleBook)
}

/** Splits sorted books into cases. "Oldest first" reverses the books if sorted by date, otherwise only the cases. */
export function splitIntoCases(
  sorted: readonly UserBook[], skin: SkinId, showDecor: boolean, caseOrder: CaseOrder, sort: ShelfSort,
): CasePage[] {
  const slots = caseSlots(skin, showDecor)
  const isReversed = caseOrder === 'oldest'
  const reversesBooks = isReversed && sort === 'date'
  const reversesCases = isReversed && sort !== 'date'
  const booksByCase = splitByCase(reversesBooks ? oldestFirst(sorted) : sorted, slots.length)
  if (reversesCases) booksByCase.reverse()
  return booksByCase.map((books, index) => fillCase(index, books, slots))
}

/** Reverses the order, but keeps books without a date at the end. */
function oldestFirst(newestFirst: readonly UserBook[]): UserBook[] {
  const datedCount = newestFirst.findLastIndex(({ status, finishedOn }) => status !== 'read' || finishedOn) + 1
  return [...newestFirst.slice(0, datedCount).reverse(), ...newestFirst.slice(datedCount).reverse()]
}

export function manualCases(layout: FlatLayout<UserBook>, skin: SkinId, showDecor: boolean): CasePage[] {
  const slots = caseSlots(skin, showDecor)
  return splitByCase(layout, slots.length).map((books, index) => fillCase(index, books, slots))
}

export const manualCaseCount = (layout: readonly unknown[], slotsPerCase: number): number =>
  Math.max(1, Math.ceil(layout.length / slotsPerCase))

function splitByCase<Entry>(layout: readonly Entry[], slotsPerCase: number): Entry[][] {
  return Array.from({ length: manualCaseCount(layout, slotsPerCase) }, (_, caseIndex) =>
    layout.slice(caseIndex * slotsPerCase, (caseIndex + 1) * slotsPerCase))
}

function fillCase(index: number, caseLayout: FlatLayout<UserBook>, slots: number[]): CasePage {
  const books: CasePage['books'] = []
  const shelves: CasePage['shelves'] = [[], [], []]
  caseLayout.forEach((book, layoutIndex) => {
    const slot = slots[layoutIndex]
    if (!book || slot === undefined) return
    books.push({ book, slot })
    shelves[shelfOfSlot(slot)]?.push(book)
  })
  return { index, books, shelves }
}

/** Converts sorted cases to a manual layout when the reader first moves a book. Hidden books fill the empty slots. */
export function casesToLayout(
  cases: readonly CasePage[], items: readonly UserBook[], skin: SkinId, showDecor: boolean,
): FlatLayout<UserBook> {
  const slots = caseSlots(skin, showDecor)
  const layout: UserBook[] = []
  const visibleIds = new Set<Id>()
  for (const { index, books } of cases) {
    for (const { book, slot } of books) {
      layout[index * slots.length + slots.indexOf(slot)] = book
      visibleIds.add(book.id)
    }
  }

  const hiddenBooks = items.filter(({ id }) => !visibleIds.has(id))
  let freeIndex = 0
  for (const book of hiddenBooks) {
    while (layout[freeIndex]) freeIndex++
    layout[freeIndex] = book
  }
  return Array.from(layout, book => book ?? null)
}

export function withoutIds<Item extends { id: Id }>(items: Item[], ids?: ReadonlySet<Id> | null): Item[] {
  return ids ? items.filter(({ id }) => !ids.has(id)) : items
}

/**
 * Returns the months of the first and last book on a shelf, for its name plate. If they are a year or more apart, it
 * returns the years instead. Returns null unless the bookcase is sorted by date and both dates are known.
 */
export function caseDateLabel(
  items: readonly UserBook[], tab: string, sort: ShelfSort, locale: Locale,
): string | null {
  const [first, last] = [items[0], items.at(-1)]
  if (!first || !last || sort !== 'date') return null

  const monthsInShelfOrder = [first, last].flatMap(item => shelfDateKey(item, tab)?.slice(0, 7) ?? [])
  const [earliest, latest] = [...monthsInShelfOrder].sort()
  if (!earliest || !latest) return null
  const isYearOrMoreApart = addMonths(earliest, 12) <= latest
  if (isYearOrMoreApart) return monthsInShelfOrder.map(month => month.slice(0, 4)).join(' – ')

  const label = earliest === latest
    ? monthName(latest, locale, 'long')
    : monthsInShelfOrder.map(month => monthName(month, locale, 'short')).join(' – ')
  return capitalizeFirst(label, locale)
}

export function shelfTotals(items: readonly UserBook[]): { books: number, pages: number, hours: number } {
  let [pages, minutes] = [0, 0]
  for (const { status, pageCount, progressPage, minutesTotal } of items) {
    pages += status === 'read' ? pageCount ?? progressPage : progressPage
    minutes += minutesTotal
  }
  return { books: items.length, pages, hours: Math.round(minutes / 60) }
}
