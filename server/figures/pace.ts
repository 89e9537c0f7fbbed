import { sql } from 'drizzle-orm'
import { dayOfYear, daysBetween, daysInYear } from '@contract/days'
import type { Day } from '@contract/records'

const yearOf = (day: Day) => Number(day.slice(0, 4))

/** The number of past days from which a forecast takes the reader's pace. */
export const paceDays = 90

/** The number of books expected for a year: those finished in it so far, and more at the pace of the last 90 days. */
export function forecast(year: number, today: Day, finished: number, finishedRecently: number): number {
  if (year < yearOf(today)) return finished
  const daysPassed = year === yearOf(today) ? dayOfYear(today) : 0
  return Math.round(finished + (daysInYear(year) - daysPassed) * finishedRecently / paceDays)
}

export interface BookGoal {
  year: number
  /** The number of books, or null without a goal. */
  goal: number | null
  /** The day on which the reader signed up. */
  joinedOn: Day
}

/** The day on which a reader signed up, for a query with `users`. */
export const signUpDay = sql<Day>`(users.created_at at time zone users.time_zone)::date::text`

/** The days in which a goal has to be reached: the whole year, or the rest of it if the reader signed up during it. */
function goalPeriod({ year, joinedOn }: BookGoal) {
  const [firstDay, lastDay] = [`${year}-01-01`, `${year}-12-31`]
  const start = joinedOn > firstDay && joinedOn <= lastDay ? joinedOn : firstDay
  return { start, length: daysBetween(start, lastDay) + 1 }
}

/** How many books the reader is ahead of an even pace towards the goal. A negative number means behind. */
export function booksAhead(plan: BookGoal, today: Day, finishDays: readonly Day[]): number {
  const { goal } = plan
  if (!goal) return 0
  const { start, length } = goalPeriod(plan)
  const headStart = Math.min(goal, finishDays.filter(day => day < start).length)
  const finishedBeyondHeadStart = finishDays.length - headStart
  const daysPassed = Math.min(length, Math.max(0, daysBetween(start, today) + 1))
  const expectedBeyondHeadStart = Math.round((goal - headStart) * daysPassed / length)
  return finishedBeyondHeadStart - expectedBeyondHeadStart
}
