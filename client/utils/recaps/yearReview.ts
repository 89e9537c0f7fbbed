import type { BookBrief, EarnedBadge, YearReview } from '@contract/records'
import type { RankedBook } from './top5'

export const recapSlideOrder = ['intro', 'totals', 'genres', 'months', 'records', 'badges', 'top5'] as const
export type RecapSlideKey = typeof recapSlideOrder[number]

/** Slides of a year review. Without finished books, there is only the intro. */
export const recapSlideKeys = (review: YearReview | null): readonly RecapSlideKey[] =>
  review?.totals.books ? recapSlideOrder : ['intro']

export interface TextRun {
  text: string
  bold: boolean
}

interface GenreShare {
  label: string
  percent: number
  /** Percentage as text. */
  share: string
}

interface MonthsSlide {
  key: 'months'
  kicker: string
  name: string
  sub: string
  /** Number of books in each month. */
  perMonth: number[]
  /** The best months. January is 1. */
  highlight: number[]
  letters: string[]
  chartLabel: string
  streakKicker: string
  /** Length of the longest streak as text. Empty if there was no streak or it isn't known. */
  streak: string
}

/** A slide of the year review with translated texts and formatted numbers. */
export type RecapSlideView =
  | { key: 'intro', kicker: string, year: string, title: string, text: string }
  | { key: 'totals', kicker: string, number: string, unit: string, sentence: TextRun[], covers: BookBrief[] }
  | { key: 'genres', kicker: string, name: string, sub: string, rows: GenreShare[] }
  | MonthsSlide
  | { key: 'records', kicker: string, items: RecapRecord[] }
  | { key: 'badges', kicker: string, number: string, unit: string, levels: string, items: RecapBadge[] }
  | { key: 'top5', kicker: string, books: RankedBook[] }

export type RecapSlide<Key extends RecapSlideKey> = Extract<RecapSlideView, { key: Key }>

/** Whether a slide has more than its heading. */
export function hasContent(slide: RecapSlideView): boolean {
  switch (slide.key) {
    case 'genres': return slide.rows.length > 0
    case 'records': case 'badges': return slide.items.length > 0
    case 'top5': return slide.books.length > 0
    default: return true
  }
}

export interface RecapRecord {
  label: string
  title: string
  value: string
  book: BookBrief | null
  /** Number that is shown instead of a cover. */
  figure?: string
}

export interface RecapBadge {
  badge: EarnedBadge
  name: string
  level: string
}

export interface YearOverYear {
  key: 'none' | 'same' | 'more' | 'fewer'
  n: number
}

export function yearOverYear(books: number, previous: number): YearOverYear {
  if (previous <= 0) return { key: 'none', n: 0 }
  if (books === previous) return { key: 'same', n: 0 }
  return { key: books > previous ? 'more' : 'fewer', n: Math.abs(books - previous) }
}

/** Returns the numbers of the months with the most books, from 1. */
export function peakMonths(perMonth: readonly number[]): number[] {
  const mostBooks = Math.max(0, ...perMonth)
  if (mostBooks === 0) return []
  return perMonth.flatMap((count, index) => count === mostBooks ? index + 1 : [])
}

// Control characters mark the bold parts of a text, so that translations can put these parts anywhere.
const boldStart = '\u0001'
const boldEnd = '\u0002'

export const boldMark = (text: string) => boldStart + text + boldEnd

export function splitBold(text: string): TextRun[] {
  const runs = text.split(boldStart).flatMap(piece => {
    const hasBoldText = piece.includes(boldEnd)
    const [boldText = '', plainText = ''] = hasBoldText ? piece.split(boldEnd) : ['', piece]
    return [{ text: boldText, bold: true }, { text: plainText, bold: false }]
  })
  return runs.filter(run => run.text)
}
