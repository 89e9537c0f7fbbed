/*
 * Picks standout books, months and authors from finished books that the caller has already loaded.
 * The three book pickers share one scan and differ only in the score they give each book. Month
 * figures take two steps: counts for January to December first, then the months that reach the
 * maximum.
 */
import type { TopAuthor } from '@contract/records'
import type { FinishedBook } from './finished'
import { countBy } from './shares'

// Pass the books with the latest finish first, so that the latest of several equal books is returned.

function findBestBook(books: readonly FinishedBook[], scoreOf: (book: FinishedBook) => number | null) {
  let bestBook: FinishedBook | null = null
  let highestScore = -Infinity
  for (const book of books) {
    const score = scoreOf(book)
    // The strict comparison keeps the earlier of two equal books, and a null score leaves a book
    // out.
    if (score === null || score <= highestScore) continue
    bestBook = book
    highestScore = score
  }
  return bestBook
}

export const fastest = (books: readonly FinishedBook[]) => findBestBook(books, ({ days }) => days && -days)
export const thickest = (books: readonly FinishedBook[]) => findBestBook(books, ({ pages }) => pages || null)
export const thinnest = (books: readonly FinishedBook[]) => findBestBook(books, ({ pages }) => pages ? -pages : null)

export const sumOfPages = (books: readonly FinishedBook[]) => books.reduce((sum, { pages }) => sum + pages, 0)

/** Counts from January to December. */
export function perMonth(books: readonly Pick<FinishedBook, 'finishedOn'>[]): number[] {
  // A missing date becomes the key NaN, which the lookup of months 1 to 12 doesn't read.
  const counts = countBy(books, ({ finishedOn }) => Number(finishedOn?.slice(5, 7)))
  return Array.from({ length: 12 }, (_, index) => counts.get(index + 1) ?? 0)
}

/** The months that share the highest count. */
export function topMonths(counts: readonly number[]): number[] {
  const highestCount = Math.max(...counts)
  // Without this, twelve zeros would make every month a top month.
  if (!highestCount) return []
  return counts.flatMap((count, index) => count === highestCount ? [index + 1] : [])
}

export function topAuthor(books: readonly FinishedBook[]): TopAuthor | null {
  const counts = countBy(books.flatMap(({ author }) => author || []), author => author)
  const authors = [...counts].map(([name, count]) => ({ name, books: count }))
  const [first] = authors.sort((a, b) => b.books - a.books || a.name.localeCompare(b.name))
  return first ?? null
}
