import type { Id } from '@contract/records'

const storageKey = 'ruvo.wantedBook'

/** Remembers a book that a guest wants to add after signing up or in. */
export function rememberBookChosenAsGuest(bookId: Id) {
  try {
    sessionStorage.setItem(storageKey, bookId)
  } catch {
    // Without storage, the reader has to add the book again.
  }
}

/** Returns and forgets the book that the reader wanted to add as a guest. */
export function takeBookChosenAsGuest(): Id | null {
  try {
    const bookId = sessionStorage.getItem(storageKey)
    sessionStorage.removeItem(storageKey)
    return bookId
  } catch {
    return null
  }
}
