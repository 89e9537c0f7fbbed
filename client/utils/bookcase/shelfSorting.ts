import { toRaw } from 'vue'
import type { SkinId } from '@contract/bookcases'
import { hexToHsl } from '@contract/colours'
import type { Locale, ShelfSort } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { manualSlotOrder } from '@contract/shelfLayout'
import { genreKeys } from '../books/vocabularies'
import { coverBackground } from '../covers/coverArt'
import { shelfDateKey } from './shelfPeriods'

const behindAllDays = '0000-00-00'

/** A new list in the order of the bookcase. Equal books keep the order in which the server lists them. */
export function sortShelfBooks(
  items: readonly UserBook[], sort: ShelfSort, tab: string, skin: SkinId, locale: Locale,
): UserBook[] {
  const dateKey = (item: UserBook) => {
    const day = shelfDateKey(item, tab)
    return day ? day + item.updatedAt : behindAllDays + item.createdAt
  }
  switch (sort) {
    case 'alpha': return sortedByText(items, locale)
    case 'stars': return sortedBy(items, item => (item.rating ?? 0).toFixed(1) + dateKey(item), 'descending')
    case 'genre': return sortedBy(sortedByText(items, locale), genreRank)
    case 'color': return sortedBy(items, item => colourRank(item, skin))
    case 'manual': return manualSlotOrder(items).filter(item => item !== null)
    default: return sortedBy(items, dateKey, 'descending')
  }
}

/**
 * Works out each key once, and unobserved: watching every field of thousands of books takes far longer than sorting
 * them. So the order follows the list and the places given by hand, not a change inside a single book.
 */
export function sortedBy<Item, Key extends string | number>(
  items: readonly Item[], keyOf: (item: Item) => Key, direction: 'ascending' | 'descending' = 'ascending',
): Item[] {
  const after = direction === 'ascending' ? 1 : -1
  return items
    .map(item => ({ item, key: keyOf(toRaw(item)) }))
    .sort((a, b) => a.key === b.key ? 0 : a.key > b.key ? after : -after)
    .map(({ item }) => item)
}

/** By the rules of the language; 2 stands before 10, and neither accents nor capitals count. */
export function sortedByText(
  items: readonly UserBook[], locale: Locale, textOf = (item: UserBook) => item.book.title,
): UserBook[] {
  const { compare } = new Intl.Collator(locale, { sensitivity: 'base', numeric: true })
  // Comparing by language is slow. A list that is already roughly in order needs a fraction of the comparisons.
  const named = items.map((item, index) => ({ item, index, text: textOf(toRaw(item)) }))
  return sortedBy(named, ({ text }) => text.toLowerCase())
    .sort((a, b) => compare(a.text, b.text) || a.index - b.index)
    .map(({ item }) => item)
}

/** The place of the book's first genre in their list; behind them all without one. */
function genreRank({ genres }: UserBook): number {
  const rank = genreKeys.findIndex(genre => genres.includes(genre))
  return rank < 0 ? genreKeys.length : rank
}

/** Through the colours from red to violet, the lighter of a hue first; greys behind them all. */
function colourRank({ book, coverColor }: UserBook, skin: SkinId): number {
  const { h, s, l } = hexToHsl(coverBackground(book.title, coverColor, skin))
  return s < 0.12 ? 1000 + (1 - l) : h + (1 - l) * 0.5
}
