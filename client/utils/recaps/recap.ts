/*
 * Derives the period of a recap from its last day, and picks the figures for its card. The first
 * and last day together form the key of the period.
 */
import { mondayOf } from '@contract/days'
import type { Day, RecapDay } from '@contract/records'
import { addDays } from '../dates/days'

export const daysBefore = (day: Day, n: number): Day => addDays(day, -n)
export const previousDay = (day: Day): Day => daysBefore(day, 1)

export const recapKinds = ['today', 'week', 'month'] as const
export type RecapKind = typeof recapKinds[number]

/** First day of the period that ends on a day. */
export function recapPeriodStart(kind: RecapKind, day: Day): Day {
  if (kind === 'today') return day
  // Keeps the year and month with their hyphens, so `2025-03-18` becomes `2025-03-` and then
  // `2025-03-01`.
  return kind === 'month' ? `${day.slice(0, 8)}01` : mondayOf(day)
}

export const recapPeriodKey = (from: Day, to: Day): string => from === to ? to : `${from}..${to}`

export interface RecapFigure {
  key: 'hours' | 'minutes' | 'pages' | 'sessions' | 'daysRead' | 'streak'
  value: number
}

/** Returns the three figures of a recap card. */
export function recapHeadline(recap: RecapDay): RecapFigure[] {
  const { minutes, pages, sessions, daysRead, currentStreak, from, date } = recap
  // Rounding to tenths first leaves one decimal: 125 / 6 is about 20.8, which gives 21 and then
  // 2.1 hours.
  const tenthsOfHours = Math.round(minutes / 6)
  // A recap of one day has a `from` that is null or the same as `date`.
  const hasSeveralDays = from && from !== date
  return [
    minutes >= 120 ? { key: 'hours', value: tenthsOfHours / 10 } : { key: 'minutes', value: minutes },
    pages > 0 ? { key: 'pages', value: pages } : { key: 'sessions', value: sessions },
    hasSeveralDays ? { key: 'daysRead', value: daysRead } : { key: 'streak', value: currentStreak },
  ]
}
