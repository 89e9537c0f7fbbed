import type { BookBrief, Id } from '@contract/records'
import { formatUpToOneDecimal } from '../texts/numbers'

export { dragTargetIndex, moveListItem } from '../lists'

const maxBooks = 5

/** A favourite with its rank. It keeps the rank even if a favourite above it isn't shown. */
export type RankedBook = BookBrief & { place: number }

export const withRanks = (books: readonly BookBrief[]): RankedBook[] =>
  books.map((book, index) => ({ ...book, place: index + 1 }))

type Listed = Pick<BookBrief, 'userBookId'>

/** Replaces the book at an index, or appends the new one if there is room. Two listed books swap places. */
export function placeInTop5<Book extends Listed>(books: readonly Book[], book: Book, newIndex: number | null): Book[] {
  const isSameBook = (other: Book) => other.userBookId === book.userBookId
  const bookAtNewIndex = newIndex === null ? undefined : books[newIndex]
  if (!bookAtNewIndex) {
    const otherBooks = books.filter(other => !isSameBook(other))
    const isFull = otherBooks.length >= maxBooks
    return isFull ? otherBooks : [...otherBooks, book]
  }

  return books.map((other, index) => {
    if (index === newIndex) return book
    return isSameBook(other) ? bookAtNewIndex : other
  })
}

export function excludeListed<Book extends Listed>(candidates: readonly Book[], books: readonly Listed[]): Book[] {
  const listedIds = new Set<Id>(books.map(({ userBookId }) => userBookId))
  return candidates.filter(({ userBookId }) => !listedIds.has(userBookId))
}

export const ratingText = (rating: number | null | undefined, locale: string): string | null =>
  rating == null ? null : `★ ${formatUpToOneDecimal(rating, locale)}`

/** Parses the year in the path of a page. Returns null if it is invalid. */
export function parseYearParam(value: unknown): number | null {
  const text: unknown = Array.isArray(value) ? value[0] : value
  if (typeof text !== 'string' || !/^\d{4}$/.test(text)) return null
  const year = Number(text)
  return year >= 1900 && year <= 2200 ? year : null
}
