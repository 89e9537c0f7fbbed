import { tabOf, tabs, type Tab } from '@contract/keys'
import type { Id, ShelfLayout, UserBook } from '@contract/records'

/** The books of a shelf in the order of the server, each with its place by hand. */
export type ShelfSlots = ReadonlyMap<Id, number | null>

export function slotsOfBooks(books: readonly UserBook[]): ShelfSlots {
  const slots = new Map<Id, number | null>()
  for (const { id, position } of books) slots.set(id, position)
  return slots
}

export const slotsOfLayout = (layout: ShelfLayout): ShelfSlots =>
  new Map(layout.flatMap((id, slot) => id === null ? [] : [[id, slot]]))

export const isBuiltInShelf = (key: string): key is Tab => tabs.some(tab => tab === key)

/** The former list when nothing in it differs, so that thousands of books aren't sorted again. */
export function booksOnShelf(
  key: string, slots: ShelfSlots, books: ReadonlyMap<Id, UserBook>, previousBooks: UserBook[] = [],
): UserBook[] {
  const shelfBooks: UserBook[] = []
  // Own shelves hold books of every status.
  const isCustomShelf = !isBuiltInShelf(key)
  slots.forEach((slot, id) => {
    const book = books.get(id)
    if (book && (isCustomShelf || tabOf(book.status) === key)) shelfBooks.push(bookInSlot(slot, book))
  })
  const isUnchanged = shelfBooks.length === previousBooks.length
    && shelfBooks.every((book, index) => book === previousBooks[index])
  return isUnchanged ? previousBooks : shelfBooks
}

const copies = new WeakMap<UserBook, Map<number | null, UserBook>>()

/** The record itself, or a copy where it tells of its place on another shelf; always the same one. */
function bookInSlot(position: number | null, book: UserBook): UserBook {
  if (book.position === position) return book
  const copiesOfBook = copies.get(book) ?? new Map<number | null, UserBook>()
  const copy = copiesOfBook.get(position) ?? { ...book, position }
  copies.set(book, copiesOfBook.set(position, copy))
  return copy
}
