import type { Status } from '@contract/keys'
import type { Book, UserBook } from '@contract/records'

/** A work from the reader's library, with its status. */
export type OwnBook = Book & { _status: Status }

const maxShownBooks = 30

/** Returns each work once, since rereads are separate entries in the library. */
export function ownBooksOf(library: readonly UserBook[]): OwnBook[] {
  const books = new Map<string, OwnBook>()
  for (const { book, status } of library) {
    if (!books.has(book.id)) books.set(book.id, { ...book, _status: status })
  }
  return [...books.values()]
}

const articles = /^(the|a|an|de|het|een|der|die|das|le|la|les|el)\s+/i

/** First letter of a title without its article. */
export const titleLetter = (title: string): string => (title.replace(articles, '')[0] ?? '').toLowerCase()

/** Returns the books whose titles begin with a single typed letter, or the first books for any other text. */
export function filterOwnBooks(books: readonly OwnBook[], query: string, statuses?: readonly Status[]): OwnBook[] {
  const allowedBooks = statuses ? books.filter(({ _status }) => statuses.includes(_status)) : books
  const text = query.trim().toLowerCase()
  const isSingleLetter = text.length === 1
  if (!isSingleLetter) return allowedBooks.slice(0, maxShownBooks)
  return allowedBooks.filter(({ title }) => titleLetter(title) === text)
}
