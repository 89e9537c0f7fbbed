import type { Id } from '@contract/records'

const wantedKey = 'ruvo.wantedBook'

/** Remembers a book that a guest wants to add after signing up or in. */
export function rememberWantedBook(bookId: Id) {
  try {
    sessionStorage.setItem(wantedKey, bookId)
  } catch {
    // Without storage, the reader has to add the book again.
  }
}

/** Returns and forgets the book that the reader wanted as a guest. */
export function takeWantedBook(): Id | null {
  try {
    const bookId = sessionStorage.getItem(wantedKey)
    sessionStorage.removeItem(wantedKey)
    return bookId
  } catch {
    return null
  }
}
