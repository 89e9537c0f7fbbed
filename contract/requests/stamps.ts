import { z } from 'zod'
import { code, day, distinct, id, month } from './shared'

export const monthQuery = z.object({ month, today: day })

export const dayBook = z.object({ userBookId: id })

export const top5 = z.object({ userBookIds: distinct(id, 5) })

/** A year of reading, in a path or a query. */
export const year = z.string().regex(/^\d{4}$/, code('invalid_year')).transform(Number)
  .refine(number => number >= 1900 && number <= 2200, code('invalid_year'))

export const yearQuery = z.object({ year, today: day })

export const recapQuery = z.object({ date: day, today: day, from: day.optional() })
  .refine(({ date, from }) => !from || from <= date)
