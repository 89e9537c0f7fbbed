import { tabOf, tabs, type Tab } from '@contract/keys'
import type { Id, ShelfLayout, UserBook } from '@contract/records'

/** The book ids of a shelf in the server's order, each with its slot in the manual order. */
export type ShelfSlots = ReadonlyMap<Id, number | null>

export function slotsOfBooks(books: readonly UserBook[]): ShelfSlots {
  const slots = new Map<Id, number | null>()
  for (const { id, position } of books) slots.set(id, position)
  return slots
}

export const slotsOfLayout = (layout: ShelfLayout): ShelfSlots =>
  new Map(layout.flatMap((id, slot) => id === null ? [] : [[id, slot]]))

export const isBuiltInShelf = (key: string): key is Tab => tabs.some(tab => tab === key)

/** Returns `previousBooks` if nothing has changed, so that thousands of books aren't sorted again. */
export function booksOnShelf(
  key: string, slots: ShelfSlots, books: ReadonlyMap<Id, UserBook>, previousBooks: UserBook[] = [],
): UserBook[] {
  const shelfBooks: UserBook[] = []
  // Custom shelves can hold books of every status.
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

/** Returns the book with its position on this shelf. Copies are reused, so that unchanged books stay identical. */
function bookInSlot(position: number | null, book: UserBook): UserBook {
  if (book.position === position) return book
  const copiesOfBook = copies.get(book) ?? new Map<number | null, UserBook>()
  const copy = copiesOfBook.get(position) ?? { ...book, position }
  copies.set(book, copiesOfBook.set(position, copy))
  return copy
}
