/*
 * Shapes of the results of reading statistics: the figures of a month, a year and all time, a
 * comparison of two sides, and a review of a year. They share a few small parts, so a change to
 * `Totals` or `GenreShare` reaches several results at once. As interfaces they check nothing at
 * run time, so whoever fills them has to keep to them.
 */
import type { Format, MainGenre, StreakKind } from '../keys'
import type { Person } from './account'
import type { BookBrief } from './books'
import type { EarnedBadge } from './reading'
import type { Day } from './values'

export interface Totals {
  books: number
  pages: number
  hours: number
}

export interface GenreShare {
  genre: MainGenre
  percent: number
}

export interface TopAuthor {
  name: string
  books: number
}

export interface MonthStats {
  totals: Totals
  genres: (GenreShare & { books: number })[]
  fastest: BookBrief | null
  books: BookBrief[]
  /** By ISO week number. */
  weeks: { week: number, minutes: number }[]
  avgHoursPerWeek: number
  streak: number
  streakKind: StreakKind
  hasPrev: boolean
  hasNext: boolean
}

export interface YearStats {
  totals: Totals
  perMonth: number[]
  /** 1 to 12. */
  topMonths: number[]
  genres: GenreShare[]
  formats: { format: Format, percent: number }[]
  hasPrev: boolean
  hasNext: boolean
}

export interface AllTimeStats {
  /**
   * `avgRating` can be null although the other totals can't, so it needs its own check before it
   * is formatted.
   */
  totals: Totals & { rated: number, avgRating: number | null }
  perYear: { year: number, books: number }[]
  ratings: { stars: number, books: number }[]
  topAuthor: TopAuthor | null
  /** The top author without private books, for share images. */
  sharedAuthor: TopAuthor | null
  thickest: BookBrief | null
  thinnest: BookBrief | null
}

/**
 * One shape serves all five kinds. It isn't a discriminated union, so testing `kind` doesn't
 * narrow the nullable fields, and each needs its own null check.
 */
export interface CompareSide {
  kind: 'year' | 'tbr' | 'read' | 'friend' | 'period'
  year: number | null
  from: Day | null
  to: Day | null
  user: Person | null
  /**
   * Each figure can be null separately, which must be kept apart from 0 when two sides are
   * compared.
   */
  totals: { books: number | null, pages: number | null, hours: number | null, avgRating: number | null }
  perMonth: number[] | null
}

export interface GenreComparison {
  genre: MainGenre
  a: number
  b: number
}

export interface StatsComparison {
  a: CompareSide
  b: CompareSide
  genres: GenreComparison[]
  biggest: GenreComparison | null
  runningMonth: number | null
}

export interface YearReview {
  year: number
  totals: Totals
  prevBooks: number
  covers: BookBrief[]
  genres: GenreShare[]
  topMonths: number[]
  perMonth: number[]
  longestStreak: number
  fastest: BookBrief | null
  thickest: BookBrief | null
  topAuthor: TopAuthor | null
  /** The top author without private books, for share images. */
  sharedAuthor: TopAuthor | null
  badges: (EarnedBadge & { shareable: boolean })[]
  top5: BookBrief[]
}
