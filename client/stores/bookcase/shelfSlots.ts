import { tabOf, tabs, type Tab } from '@contract/keys'
import type { Id, ShelfLayout, UserBook } from '@contract/records'

/** The books of a shelf in the order of the server, each with its place by hand. */
export type ShelfSlots = ReadonlyMap<Id, number | null>

export function slotsOfBooks(books: readonly UserBook[]): ShelfSlots {
  const places = new Map<Id, number | null>()
  for (const { id, position } of books) places.set(id, position)
  return places
}

export const slotsOfLayout = (layout: ShelfLayout): ShelfSlots =>
  new Map(layout.flatMap((id, place) => id === null ? [] : [[id, place]]))

export const isBuiltInShelf = (key: string): key is Tab => tabs.some(tab => tab === key)

/** The former list when nothing in it differs, so that thousands of books aren't sorted again. */
export function booksOnShelf(
  key: string, places: ShelfSlots, books: ReadonlyMap<Id, UserBook>, former: UserBook[] = [],
): UserBook[] {
  const shown: UserBook[] = []
  // Own shelves hold books of every status.
  const holdsAll = !isBuiltInShelf(key)
  places.forEach((place, id) => {
    const book = books.get(id)
    if (book && (holdsAll || tabOf(book.status) === key)) shown.push(bookAt(place, book))
  })
  return shown.length === former.length && shown.every((book, index) => book === former[index]) ? former : shown
}

const copies = new WeakMap<UserBook, Map<number | null, UserBook>>()

/** The record itself, or a copy where it tells of its place on another shelf; always the same one. */
function bookAt(position: number | null, book: UserBook): UserBook {
  if (book.position === position) return book
  const known = copies.get(book) ?? new Map<number | null, UserBook>()
  const copy = known.get(position) ?? { ...book, position }
  copies.set(book, known.set(position, copy))
  return copy
}
