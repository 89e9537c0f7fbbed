import { dayOfYear, daysBetween, daysInYear } from '@contract/days'
import type { Day } from '@contract/records'

const yearOf = (day: Day) => Number(day.slice(0, 4))

/** The days behind the pace of a forecast. */
export const paceDays = 90

/** How many books a year will bring: `finished` in it so far, and more at the pace of the last 90 days. */
export function forecast(year: number, today: Day, finished: number, finishedLately: number): number {
  if (year < yearOf(today)) return finished
  const gone = year === yearOf(today) ? dayOfYear(today) : 0
  return Math.round(finished + (daysInYear(year) - gone) * finishedLately / paceDays)
}

export interface BookGoal {
  year: number
  /** Null without one. */
  goal: number | null
  /** The reader's first day here. */
  joinedOn: Day
}

/**
 * How many books the reader is ahead of an even way through the year to the goal; negative: behind. For who joined in
 * that year it begins on that day, with what they had read before.
 */
export function booksAhead({ year, goal, joinedOn }: BookGoal, today: Day, finishedOn: readonly Day[]): number {
  if (!goal) return 0
  const [first, last] = [`${year}-01-01`, `${year}-12-31`]
  const start = joinedOn > first && joinedOn <= last ? joinedOn : first
  const before = Math.min(goal, finishedOn.filter(day => day < start).length)
  const length = daysBetween(start, last) + 1
  const passed = Math.min(length, Math.max(0, daysBetween(start, today) + 1))
  return finishedOn.length - before - Math.round((goal - before) * passed / length)
}
