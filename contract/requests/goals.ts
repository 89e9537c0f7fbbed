import { z } from 'zod'
import { code, day, wholeNumber } from './shared'

const goalYear = z.int(code('invalid_year')).min(2000, code('invalid_year')).max(2100, code('invalid_year'))

function goal(least: number, most: number) {
  return z.int(code('invalid_goal')).min(least, code('invalid_goal')).max(most, code('invalid_goal'))
}

export const planQuery = z.object({ year: wholeNumber.pipe(goalYear).optional(), today: day })

export const plan = z.object({
  year: goalYear,
  booksPerYear: goal(1, 1000).nullable(),
  dailyMinutes: goal(5, 240),
  pagesPerWeek: goal(25, 100_000).nullable(),
  today: day,
})
export type Plan = z.infer<typeof plan>

export const firstGoals = plan.pick({ year: true, dailyMinutes: true }).extend({ booksPerYear: goal(1, 1000) })
