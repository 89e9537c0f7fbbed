import { tabOf, tabs, type Tab } from '@contract/keys'
import type { Id, ShelfLayout, UserBook } from '@contract/records'

/** The books of a shelf in the order of the server, each with its place by hand. */
export type Places = ReadonlyMap<Id, number | null>

export function placesOf(books: readonly UserBook[]): Places {
  const places = new Map<Id, number | null>()
  for (const { id, position } of books) places.set(id, position)
  return places
}

export const placesIn = (layout: ShelfLayout): Places =>
  new Map(layout.flatMap((id, place) => id === null ? [] : [[id, place]]))

export const isBuiltIn = (key: string): key is Tab => tabs.some(tab => tab === key)

/** The former list when nothing in it differs, so that thousands of books aren't sorted again. */
export function booksOn(
  key: string, places: Places, books: ReadonlyMap<Id, UserBook>, former: UserBook[] = [],
): UserBook[] {
  const shown: UserBook[] = []
  // Own shelves hold books of every status.
  const holdsAll = !isBuiltIn(key)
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
