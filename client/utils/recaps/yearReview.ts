import type { BookBrief, EarnedBadge, YearReview } from '@contract/records'
import type { RankedBook } from './top5'

export const recapSlideOrder = ['intro', 'totals', 'genres', 'months', 'records', 'badges', 'top5'] as const
export type RecapSlideKey = typeof recapSlideOrder[number]

/** A year without a finished book has only its beginning to tell. */
export const recapSlideKeys = (review: YearReview | null): readonly RecapSlideKey[] =>
  review?.totals.books ? recapSlideOrder : ['intro']

export interface TextRun {
  text: string
  bold: boolean
}

interface GenreShare {
  label: string
  percent: number
  /** The percent as it is written. */
  share: string
}

interface MonthsSlide {
  key: 'months'
  kicker: string
  name: string
  sub: string
  /** Twelve counts, and the months among them, from 1, that stand out. */
  perMonth: number[]
  highlight: number[]
  letters: string[]
  chartLabel: string
  streakKicker: string
  /** Empty when there was none, or nobody knows. */
  streak: string
}

/** A slide of the year in review, ready to be shown or drawn: texts translated, numbers written out. */
export type RecapSlideView =
  | { key: 'intro', kicker: string, year: string, title: string, text: string }
  | { key: 'totals', kicker: string, number: string, unit: string, sentence: TextRun[], covers: BookBrief[] }
  | { key: 'genres', kicker: string, name: string, sub: string, rows: GenreShare[] }
  | MonthsSlide
  | { key: 'records', kicker: string, items: RecapRecord[] }
  | { key: 'badges', kicker: string, number: string, unit: string, levels: string, items: RecapBadge[] }
  | { key: 'top5', kicker: string, books: RankedBook[] }

export type RecapSlide<Key extends RecapSlideKey> = Extract<RecapSlideView, { key: Key }>

/** A slide that would only show its heading is left out. */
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
  /** Stands in the place of a cover. */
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

/** The months, counted from 1, that share the highest count. */
export function peakMonths(perMonth: readonly number[]): number[] {
  const highest = Math.max(0, ...perMonth)
  return highest ? perMonth.flatMap((count, index) => count === highest ? index + 1 : []) : []
}

// Two characters that no text holds mark what is bold, so that translations stay free to order a sentence.
const boldStart = '\u0001'
const boldEnd = '\u0002'

export const boldMark = (text: string) => boldStart + text + boldEnd

export function splitBold(text: string): TextRun[] {
  return text.split(boldStart).flatMap(piece => {
    const end = piece.indexOf(boldEnd)
    return [{ text: piece.slice(0, Math.max(0, end)), bold: true }, { text: piece.slice(end + 1), bold: false }]
  }).filter(run => run.text)
}
