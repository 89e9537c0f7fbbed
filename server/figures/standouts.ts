import type { TopAuthor } from '@contract/records'
import type { FinishedBook } from './finished'
import { countBy } from './shares'

// Pass the books with the latest finish first, so that the latest of several equal books is returned.

function best(books: readonly FinishedBook[], scoreOf: (book: FinishedBook) => number | null): FinishedBook | null {
  let winner: FinishedBook | null = null
  let highest = -Infinity
  for (const book of books) {
    const score = scoreOf(book)
    if (score !== null && score > highest) [winner, highest] = [book, score]
  }
  return winner
}

export const fastest = (books: readonly FinishedBook[]) => best(books, ({ days }) => days && -days)
export const thickest = (books: readonly FinishedBook[]) => best(books, ({ pages }) => pages || null)
export const thinnest = (books: readonly FinishedBook[]) => best(books, ({ pages }) => pages ? -pages : null)

export const sumOfPages = (books: readonly FinishedBook[]) => books.reduce((sum, { pages }) => sum + pages, 0)

/** Counts from January to December. */
export function perMonth(books: readonly Pick<FinishedBook, 'finishedOn'>[]): number[] {
  const counts = countBy(books, ({ finishedOn }) => Number(finishedOn?.slice(5, 7)))
  return Array.from({ length: 12 }, (_, index) => counts.get(index + 1) ?? 0)
}

/** The months that share the highest count. */
export function topMonths(counts: readonly number[]): number[] {
  const most = Math.max(...counts)
  return most ? counts.flatMap((count, index) => count === most ? [index + 1] : []) : []
}

export function topAuthor(books: readonly FinishedBook[]): TopAuthor | null {
  const authors = countBy(books.filter(({ author }) => author), ({ author }) => author ?? '')
  const [topEntry] = [...authors].sort(([a, booksOfA], [b, booksOfB]) => booksOfB - booksOfA || a.localeCompare(b))
  return topEntry ? { name: topEntry[0], books: topEntry[1] } : null
}
