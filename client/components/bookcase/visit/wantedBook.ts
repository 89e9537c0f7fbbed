import type { Id } from '@contract/records'

const wantedKey = 'ruvo.wantedBook'

/** A guest is promised a book of a shared bookcase for signing up. */
export function rememberWantedBook(bookId: Id) {
  try {
    sessionStorage.setItem(wantedKey, bookId)
  } catch {
    // Without storage the new reader adds it by hand.
  }
}

/** The book that the reader wanted as a guest, given once. */
export function takeWantedBook(): Id | null {
  try {
    const bookId = sessionStorage.getItem(wantedKey)
    sessionStorage.removeItem(wantedKey)
    return bookId
  } catch {
    return null
  }
}
