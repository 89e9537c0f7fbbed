import type { MainGenre } from '@contract/keys'
import type { GenreShare } from '@contract/records'

/** Returns the largest genres for a chart with few slices, and adds up the rest as "other". */
export function topGenreSlices(genres: readonly GenreShare[], max = 4): GenreShare[] {
  const namedGenres = genres.filter(({ genre }) => genre !== 'other')
  const otherGenres = genres.filter(({ genre }) => genre === 'other')
  if (genres.length <= max) return [...namedGenres, ...otherGenres]

  const topGenres = namedGenres.slice(0, max - 1)
  const percentLeft = 100 - topGenres.reduce((sum, { percent }) => sum + percent, 0)
  return percentLeft > 0 ? [...topGenres, { genre: 'other', percent: percentLeft }] : topGenres
}

export const lastNonZeroIndex = (numbers: readonly number[]): number => numbers.findLastIndex(number => number > 0)

export interface Difference {
  value: number
  dir: 'up' | 'down' | 'same'
}

/** Returns the difference of two figures, rounded to as many decimals as the figures are shown with. */
export function compareDiff(a: number | null, b: number | null, decimals = 0): Difference | null {
  if (a === null || b === null) return null
  const scale = 10 ** decimals
  const difference = Math.round(a * scale - b * scale) / scale
  if (difference === 0) return { value: 0, dir: 'same' }
  return { value: Math.abs(difference), dir: difference > 0 ? 'up' : 'down' }
}

type NamedGenre = Exclude<MainGenre, 'other'>
const isNamedGenre = <Entry extends { genre: MainGenre }>(entry: Entry): entry is Entry & { genre: NamedGenre } =>
  entry.genre !== 'other'

export interface MonthHeadline {
  /** Genre of at least half of the books. */
  genre: NamedGenre | null
  books: number
  /** Days of the fastest book, if it took a week at most. */
  fastDays: number | null
}

/** Returns the facts for the headline of a month. */
export function monthHeadline(
  books: number, genres: readonly { genre: MainGenre, books: number }[], fastestDays: number | null | undefined,
): MonthHeadline {
  const topGenre = genres.find(isNamedGenre)
  const isMainGenre = topGenre && topGenre.books >= 2 && topGenre.books >= books / 2
  const wasFast = books > 1 && fastestDays && fastestDays <= 7
  return { genre: isMainGenre ? topGenre.genre : null, books, fastDays: wasFast ? fastestDays : null }
}
