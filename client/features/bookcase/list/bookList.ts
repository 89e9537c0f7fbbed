import { toRaw } from 'vue'
import type { Format, Genre, Locale, Tab } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { shelfDateKey } from '@/utils/bookcase/shelfPeriods'
import { sortedBy, sortedByText, sortShelfBooks } from '@/utils/bookcase/shelfSorting'
import { genreKeys } from '@/utils/books/vocabularies'

export const listSorts = ['date', 'added', 'alpha', 'author', 'stars'] as const
export type ListSort = typeof listSorts[number]

/** Filters of the list. Empty ones don't apply. */
export interface ListFilters {
  genres: Genre[]
  minRating: number
  year: number | null
  format: Format | null
}

export const noFilters = (): ListFilters => ({ genres: [], minRating: 0, year: null, format: null })

export const countFilters = ({ genres, minRating, year, format }: ListFilters): number =>
  genres.length + [minRating, year, format].filter(Boolean).length

/** Year of the date by which the shelf is sorted, or null. */
const yearOf = (book: UserBook, tab: Tab): number | null => Number(shelfDateKey(book, tab)?.slice(0, 4)) || null

/** Filters the raw books, since tracking thousands of reactive ones would be slow. */
export function filterBooks(
  books: readonly UserBook[], { genres, minRating, year, format }: ListFilters, tab: Tab,
): UserBook[] {
  const matches = (book: UserBook) => {
    const hasGenre = !genres.length || genres.some(genre => book.genres.includes(genre))
    const hasRating = (book.rating ?? 0) >= minRating
    const isFromYear = !year || yearOf(book, tab) === year
    const hasFormat = !format || book.format === format
    return hasGenre && hasRating && isFromYear && hasFormat
  }
  return books.filter(book => matches(toRaw(book)))
}

export function sortBooks(books: readonly UserBook[], sort: ListSort, tab: Tab, locale: Locale): UserBook[] {
  switch (sort) {
    case 'added': return sortedBy(books, ({ createdAt }) => createdAt, 'descending')
    case 'author': return sortedByText(sortedByText(books, locale), locale, ({ book }) => book.authors[0]?.name ?? '')
    case 'stars': return sortedBy(sortedByText(books, locale), ({ rating }) => rating ?? 0, 'descending')
    // The same order as in the bookcase. Its skin only matters for sorting by colour.
    default: return sortShelfBooks(books, sort, tab, 'basis', locale)
  }
}

export function genresIn(books: readonly UserBook[]): Genre[] {
  const genresOfBooks = new Set(books.flatMap(book => toRaw(book).genres))
  return genreKeys.filter(genre => genresOfBooks.has(genre))
}

/** Returns the years of the books, the latest first. */
export const yearsIn = (books: readonly UserBook[], tab: Tab): number[] =>
  [...new Set(books.flatMap(book => yearOf(toRaw(book), tab) ?? []))].sort((a, b) => b - a)
