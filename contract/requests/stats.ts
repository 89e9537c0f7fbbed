/*
 * Checks the queries for statistics. Those for a month, a year and a comparison extend the same
 * filter, so a field added to it is accepted by all three.
 */
import { z } from 'zod'
import { formats, genres, moods } from '../keys'
import { commaList, day, month, year } from './shared'

/** Query filters shared by all statistics calls. An omitted filter doesn't apply. */
export const figureFilter = z.object({
  from: day.optional(),
  to: day.optional(),
  kind: z.enum(['fiction', 'nonfiction']).optional(),
  genre: z.enum([...genres, 'other']).optional(),
  mood: z.enum(moods).optional(),
  formats: commaList(formats).optional(),
})

export const monthStats = figureFilter.extend({ month, today: day })
export const yearStats = figureFilter.extend({ year, today: day })

/** Parses a text like `<kind>:<value>`. */
function taggedValue<Kind extends string, Value>(kind: Kind, value: z.ZodType<Value, string>) {
  // `year:2024` is cut to `2024`, parsed by `value`, and returned as kind `year` with the number
  // 2024.
  return z.string().startsWith(`${kind}:`).transform(text => text.slice(kind.length + 1)).pipe(value)
    .transform(value => ({ kind, value }))
}

/**
 * The tuple needs exactly two days, so a text without `..` or with a third part fails. The same
 * day twice is a valid period.
 */
const period = z.string().transform(text => text.split('..')).pipe(z.tuple([day, day]))
  .refine(([from, to]) => from <= to)
  .transform(([from, to]) => ({ from, to }))

/**
 * Side `a` must be a year. For `b`, the prefix decides which schema of the union can match.
 */
export const comparison = figureFilter.extend({
  a: taggedValue('year', year),
  b: z.union([taggedValue('year', year), taggedValue('tbr', year), taggedValue('period', period), taggedValue('friend', z.string().toLowerCase())]),
  today: day,
})
export type Comparison = z.infer<typeof comparison>
