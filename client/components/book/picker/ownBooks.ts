import type { Book, TbrLetters, UserBook } from '@contract/records'

/** A work from the reader's library, with the lowercase letter that finds it. */
export type OwnBook = Book & { letter: string }

const maxShownBooks = 30

/**
 * Returns each work once, since rereads are separate entries in the library. With `tbrLetters`, only works on the TBR
 * are returned, under these letters.
 */
export function ownBooksOf(library: readonly UserBook[], tbrLetters?: TbrLetters): OwnBook[] {
  const books = new Map<string, OwnBook>()
  for (const { book } of library) {
    const letter = tbrLetters ? tbrLetters[book.id]?.toLowerCase() : titleLetter(book.title)
    if (letter !== undefined) books.set(book.id, { ...book, letter })
  }
  return [...books.values()]
}

const articles = /^(the|a|an|de|het|een|der|die|das|le|la|les|el)\s+/i

/** First letter of a title without its article. */
export const titleLetter = (title: string): string => (title.replace(articles, '')[0] ?? '').toLowerCase()

/** Returns the books under a single typed letter, or the first books for any other text. */
export function filterOwnBooks(books: readonly OwnBook[], query: string): OwnBook[] {
  const text = query.trim().toLowerCase()
  const isSingleLetter = text.length === 1
  if (!isSingleLetter) return books.slice(0, maxShownBooks)
  return books.filter(({ letter }) => letter === text)
}
