import type { Book } from '@contract/records'

interface WantedBook {
  /** Of the link to the bookcase. */
  token: string
  title: string
}

const wantedKey = 'ruvo.wantedBook'

/** A guest is promised a book of this bookcase for signing up. */
export function rememberWanted(wanted: WantedBook) {
  try {
    sessionStorage.setItem(wantedKey, JSON.stringify(wanted))
  } catch {
    // Without storage the new reader adds it by hand.
  }
}

/** The book that the reader wanted as a guest, given once. */
export function takeWanted(token: string, books: readonly Book[]): Book | undefined {
  try {
    const wanted = JSON.parse(sessionStorage.getItem(wantedKey) ?? 'null') as WantedBook | null
    sessionStorage.removeItem(wantedKey)
    // Guests know a book by its title alone.
    return wanted?.token === token ? books.find(({ title }) => title === wanted.title) : undefined
  } catch {
    return undefined
  }
}
