import { dayOfYear, daysInYear } from '@contract/days'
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

/** How many books the reader is ahead of an even pace towards the goal; negative: behind. */
export function booksAhead(goal: number | null, year: number, today: Day, finished: number): number {
  if (!goal) return 0
  const gone = year < yearOf(today) ? 1 : year > yearOf(today) ? 0 : dayOfYear(today) / daysInYear(year)
  return finished - Math.round(goal * gone)
}
