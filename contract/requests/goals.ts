/*
 * Checks the reading goals of a year, with separate error codes for the year and the goals.
 */
import { z } from 'zod'
import { code, day, wholeNumber } from './shared'

const goalYear = z.int(code('invalid_year')).min(2000, code('invalid_year')).max(2100, code('invalid_year'))

function goalBetween(min: number, max: number) {
  return z.int(code('invalid_goal')).min(min, code('invalid_goal')).max(max, code('invalid_goal'))
}

/**
 * The year is text in a query, so it becomes a number before `goalYear` tests its range.
 */
export const planQuery = z.object({ year: wholeNumber.pipe(goalYear).optional(), today: day })

export const plan = z.object({
  year: goalYear,
  booksPerYear: goalBetween(1, 1000).nullable(),
  dailyMinutes: goalBetween(5, 240),
  pagesPerWeek: goalBetween(25, 100_000).nullable(),
  today: day,
})
export type Plan = z.infer<typeof plan>

/**
 * Overrides the yearly goal, so null passes in `plan` but not here.
 */
export const firstGoals = plan.pick({ year: true, dailyMinutes: true }).extend({ booksPerYear: goalBetween(1, 1000) })
