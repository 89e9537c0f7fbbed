import { sql } from 'drizzle-orm'
import { dayOfYear, daysBetween, daysInYear } from '@contract/days'
import type { Day } from '@contract/records'

const yearOf = (day: Day) => Number(day.slice(0, 4))

/** The days behind the pace of a forecast. */
export const paceDays = 90

/** How many books a year will bring: `finished` in it so far, and more at the pace of the last 90 days. */
export function forecast(year: number, today: Day, finished: number, finishedRecently: number): number {
  if (year < yearOf(today)) return finished
  const daysPassed = year === yearOf(today) ? dayOfYear(today) : 0
  return Math.round(finished + (daysInYear(year) - daysPassed) * finishedRecently / paceDays)
}

export interface BookGoal {
  year: number
  /** Null without one. */
  goal: number | null
  /** The reader's first day here. */
  joinedOn: Day
}

/** For a query with `users`. */
export const joinedOn = sql<Day>`(users.created_at at time zone users.time_zone)::date::text`

/** The way to the goal of a year begins with it, or on the day on which the reader joined in that year. */
function goalPeriod({ year, joinedOn }: BookGoal) {
  const [first, last] = [`${year}-01-01`, `${year}-12-31`]
  const start = joinedOn > first && joinedOn <= last ? joinedOn : first
  return { start, length: daysBetween(start, last) + 1 }
}

/** How many books the reader is ahead of an even way to the goal, with what was read before it; negative: behind. */
export function booksAhead(plan: BookGoal, today: Day, finishedOn: readonly Day[]): number {
  const { goal } = plan
  if (!goal) return 0
  const { start, length } = goalPeriod(plan)
  const finishedBefore = Math.min(goal, finishedOn.filter(day => day < start).length)
  const daysPassed = Math.min(length, Math.max(0, daysBetween(start, today) + 1))
  const expectedSince = Math.round((goal - finishedBefore) * daysPassed / length)
  return finishedOn.length - finishedBefore - expectedSince
}
