import { toRaw } from 'vue'
import type { SkinId } from '@contract/bookcases'
import { hexToHsl } from '@contract/colours'
import type { Locale, ShelfSort } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { manualSlotOrder } from '@contract/shelfLayout'
import { genreKeys } from '../books/vocabularies'
import { coverBackground } from '../covers/coverArt'
import { shelfDateKey } from './shelfPeriods'

const beforeAllDays = '0000-00-00'

/** Sorts the books of a shelf. Equal books keep their order. */
export function sortShelfBooks(
  items: readonly UserBook[], sort: ShelfSort, tab: string, skin: SkinId, locale: Locale,
): UserBook[] {
  const dateSortKey = (item: UserBook) => {
    const day = shelfDateKey(item, tab)
    return day ? day + item.updatedAt : beforeAllDays + item.createdAt
  }
  const ratingSortKey = (item: UserBook) => (item.rating ?? 0).toFixed(1) + dateSortKey(item)
  switch (sort) {
    case 'alpha': return sortedByText(items, locale)
    case 'stars': return sortedBy(items, ratingSortKey, 'descending')
    case 'genre': return sortedBy(sortedByText(items, locale), genreRank)
    case 'color': return sortedBy(items, item => colourRank(item, skin))
    case 'manual': return manualSlotOrder(items).filter(item => item !== null)
    default: return sortedBy(items, dateSortKey, 'descending')
  }
}

/**
 * Sorts items by a key, which is computed once from the raw item. Tracking every field of thousands of books would take
 * far longer than sorting them, so a change inside a single book doesn't sort again.
 */
export function sortedBy<Item, Key extends string | number>(
  items: readonly Item[], keyOf: (item: Item) => Key, direction: 'ascending' | 'descending' = 'ascending',
): Item[] {
  const largerKeyOrder = direction === 'ascending' ? 1 : -1
  return items
    .map(item => ({ item, key: keyOf(toRaw(item)) }))
    .sort((a, b) => {
      if (a.key === b.key) return 0
      return a.key > b.key ? largerKeyOrder : -largerKeyOrder
    })
    .map(({ item }) => item)
}

/** Sorts books by a text with the rules of the language. Sorts 2 before 10, and ignores accents and capitals. */
export function sortedByText(
  items: readonly UserBook[], locale: Locale, textOf = (item: UserBook) => item.book.title,
): UserBook[] {
  const { compare } = new Intl.Collator(locale, { sensitivity: 'base', numeric: true })
  // Comparing with language rules is slow. A list that is roughly sorted needs far fewer comparisons.
  const entries = items.map((item, index) => ({ item, index, text: textOf(toRaw(item)) }))
  const presortedForSpeed = sortedBy(entries, ({ text }) => text.toLowerCase())
  return presortedForSpeed
    .sort((a, b) => compare(a.text, b.text) || a.index - b.index)
    .map(({ item }) => item)
}

/** Position of a book's first genre in `genreKeys`. Books without a genre come last. */
function genreRank({ genres }: UserBook): number {
  const rank = genreKeys.findIndex(genre => genres.includes(genre))
  return rank < 0 ? genreKeys.length : rank
}

/**
 * Sort key of a book's colour: from red to violet, the lighter shades of a hue first, and greys last. The colour is the
 * one that the reader has chosen, or else that of the visible cover.
 */
function colourRank({ book, coverColor }: UserBook, skin: SkinId): number {
  const colour = coverBackground(book.title, coverColor ?? book.coverTint, skin)
  const { h: hue, s: saturation, l: lightness } = hexToHsl(colour)
  const darkness = 1 - lightness
  const isGrey = saturation < 0.12
  return isGrey ? 1000 + darkness : hue + darkness * 0.5
}
