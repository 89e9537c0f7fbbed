import type { SkinId } from '@contract/bookcases'
import { addMonths } from '@contract/days'
import type { CaseOrder, Locale, ShelfSort } from '@contract/keys'
import type { Id, UserBook } from '@contract/records'
import { manualSlotOrder, type FlatLayout } from '@contract/shelfLayout'
import { monthName } from '../dates/dateTexts'
import { capitalizeFirst } from '../texts/capitals'
import { caseSlots, shelfOfSlot } from './bookcaseSlots'
import { shelfDateKey } from './shelfPeriods'

/** A book in one of the fifteen places of a case. */
export interface PlacedBook {
  book: UserBook
  slot: number
}

/** One bookcase as drawn. */
export interface CasePage {
  /** Its place among the cases, from 0. */
  index: number
  books: PlacedBook[]
  /** The same books, shelf by shelf from the top. */
  shelves: UserBook[][]
}

/**
 * The cases that the reader pages through; with nothing to show, one empty case. Arranged by hand, every book keeps its
 * place, and cases are left out in which no visible one stands.
 */
export function buildCases(
  all: readonly UserBook[], visible: readonly UserBook[], skin: SkinId, showDecor: boolean,
  caseOrder: CaseOrder, sort: ShelfSort,
): CasePage[] {
  if (sort !== 'manual' || !visible.length) return splitIntoCases(visible, skin, showDecor, caseOrder, sort)
  const shown = visible.length < all.length ? new Set(visible.map(({ id }) => id)) : null
  return manualCases(manualSlotOrder(all), skin, showDecor)
    .filter(({ books }) => books.some(({ book }) => !shown || shown.has(book.id)))
}

/** With the oldest first, dates run the other way; in any other order only the cases do. */
export function splitIntoCases(
  sorted: readonly UserBook[], skin: SkinId, showDecor: boolean, caseOrder: CaseOrder, sort: ShelfSort,
): CasePage[] {
  const slots = caseSlots(skin, showDecor)
  const reverseBooks = caseOrder === 'oldest' && sort === 'date'
  const runs = cut(reverseBooks ? oldestFirst(sorted) : sorted, slots.length)
  if (caseOrder === 'oldest' && !reverseBooks) runs.reverse()
  return runs.map((run, index) => fillCase(index, run, slots))
}

/** Books without a day stay behind all others. */
function oldestFirst(newestFirst: readonly UserBook[]): UserBook[] {
  const dated = newestFirst.findLastIndex(({ status, finishedOn }) => status !== 'read' || finishedOn) + 1
  return [...newestFirst.slice(0, dated).reverse(), ...newestFirst.slice(dated).reverse()]
}

export function manualCases(layout: FlatLayout<UserBook>, skin: SkinId, showDecor: boolean): CasePage[] {
  const slots = caseSlots(skin, showDecor)
  return cut(layout, slots.length).map((places, index) => fillCase(index, places, slots))
}

export const manualCaseCount = (layout: readonly unknown[], slotsPerCase: number): number =>
  Math.max(1, Math.ceil(layout.length / slotsPerCase))

function cut<Place>(places: readonly Place[], size: number): Place[][] {
  return Array.from({ length: manualCaseCount(places, size) }, (_, i) => places.slice(i * size, (i + 1) * size))
}

function fillCase(index: number, places: FlatLayout<UserBook>, slots: number[]): CasePage {
  const books: CasePage['books'] = []
  const shelves: CasePage['shelves'] = [[], [], []]
  places.forEach((book, place) => {
    const slot = slots[place]
    if (!book || slot === undefined) return
    books.push({ book, slot })
    shelves[shelfOfSlot(slot)]?.push(book)
  })
  return { index, books, shelves }
}

/**
 * The shown cases as a flat layout, for the first move by hand in a sorted bookcase. Books that are not shown fill
 * the gaps.
 */
export function casesToLayout(
  cases: readonly CasePage[], items: readonly UserBook[], skin: SkinId, showDecor: boolean,
): FlatLayout<UserBook> {
  const slots = caseSlots(skin, showDecor)
  const places: UserBook[] = []
  const shown = new Set<Id>()
  for (const { index, books } of cases) {
    for (const { book, slot } of books) {
      places[index * slots.length + slots.indexOf(slot)] = book
      shown.add(book.id)
    }
  }

  let free = 0
  for (const item of items) {
    if (shown.has(item.id)) continue
    while (places[free]) free++
    places[free] = item
  }
  return Array.from(places, book => book ?? null)
}

export function withoutIds<Item extends { id: Id }>(items: Item[], ids?: ReadonlySet<Id> | null): Item[] {
  return ids ? items.filter(({ id }) => !ids.has(id)) : items
}

/**
 * The months that the books of a shelf come from, for its name plate; null unless the bookcase goes by date and knows
 * the day of each. Of books that lie a year or more apart it names the years: "Jul – Aug" would tell of one summer.
 */
export function caseDateLabel(
  items: readonly UserBook[], tab: string, sort: ShelfSort, locale: Locale,
): string | null {
  const [first, last] = [items[0], items.at(-1)]
  if (!first || !last || sort !== 'date') return null

  const months = [first, last].flatMap(item => shelfDateKey(item, tab)?.slice(0, 7) ?? [])
  const [earliest, latest] = months.toSorted()
  if (!earliest || !latest) return null
  if (addMonths(earliest, 12) <= latest) return months.map(month => month.slice(0, 4)).join(' – ')

  const label = earliest === latest
    ? monthName(latest, locale, 'long')
    : months.map(month => monthName(month, locale, 'short')).join(' – ')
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
