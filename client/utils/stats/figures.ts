import type { MainGenre } from '@contract/keys'
import type { GenreShare } from '@contract/records'

/** The largest genres for a chart with few slices. What is left over counts as other genres. */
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

/** How far a lies from b, as exact as the two are shown. */
export function compareDiff(a: number | null, b: number | null, decimals = 0): Difference | null {
  if (a === null || b === null) return null
  const unit = 10 ** decimals
  const difference = Math.round(a * unit - b * unit) / unit
  return { value: Math.abs(difference), dir: difference > 0 ? 'up' : difference < 0 ? 'down' : 'same' }
}

export interface MonthHeadline {
  /** The genre that made up half the month. */
  genre: Exclude<MainGenre, 'other'> | null
  books: number
  /** The days of a book read within a week. */
  fastDays: number | null
}

/** What is worth telling about a month. */
export function monthHeadline(
  books: number, genres: readonly { genre: MainGenre, books: number }[], fastestDays: number | null | undefined,
): MonthHeadline {
  const top = genres.find(({ genre }) => genre !== 'other')
  const genre = top && top.genre !== 'other' && top.books >= 2 && top.books * 2 >= books ? top.genre : null
  const fastDays = books > 1 && fastestDays && fastestDays <= 7 ? fastestDays : null
  return { genre, books, fastDays }
}
