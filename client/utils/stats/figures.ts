import type { MainGenre } from '@contract/keys'
import type { GenreShare } from '@contract/records'

/** Returns the largest genres for a chart with few slices, and adds up the rest as "other". */
export function topGenreSlices(genres: readonly GenreShare[], max = 4): GenreShare[] {
  const named = genres.filter(({ genre }) => genre !== 'other')
  const other = genres.filter(({ genre }) => genre === 'other')
  if (named.length + other.length <= max) return [...named, ...other]

  const top = named.slice(0, max - 1)
  const percent = 100 - top.reduce((sum, slice) => sum + slice.percent, 0)
  return percent > 0 ? [...top, { genre: 'other', percent }] : top
}

export const lastNonZeroIndex = (numbers: readonly number[]): number => numbers.findLastIndex(number => number > 0)

export interface Difference {
  value: number
  dir: 'up' | 'down' | 'same'
}

/** Returns the difference of two figures, rounded like the figures themselves. */
export function compareDiff(a: number | null, b: number | null, decimals = 0): Difference | null {
  if (a === null || b === null) return null
  const unit = 10 ** decimals
  const difference = Math.round(a * unit - b * unit) / unit
  return { value: Math.abs(difference), dir: difference > 0 ? 'up' : difference < 0 ? 'down' : 'same' }
}

export interface MonthHeadline {
  /** Genre of at least half of the books. */
  genre: Exclude<MainGenre, 'other'> | null
  books: number
  /** Days of the fastest book, if it took a week at most. */
  fastDays: number | null
}

/** Returns the facts for the headline of a month. */
export function monthHeadline(
  books: number, genres: readonly { genre: MainGenre, books: number }[], fastestDays: number | null | undefined,
): MonthHeadline {
  const top = genres.find(({ genre }) => genre !== 'other')
  const genre = top && top.genre !== 'other' && top.books >= 2 && top.books * 2 >= books ? top.genre : null
  const fastDays = books > 1 && fastestDays && fastestDays <= 7 ? fastestDays : null
  return { genre, books, fastDays }
}
