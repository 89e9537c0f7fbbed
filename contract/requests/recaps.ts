/*
 * Checks requests for yearly reviews, top books and recaps.
 */
import { z } from 'zod'
import { day, distinct, id, year } from './shared'

export const yearReview = z.object({ year, today: day })

export const top5 = z.object({ userBookIds: distinct(id, 5) })

/**
 * Comparing the texts gives the order in time, because days are YYYY-MM-DD.
 */
export const recap = z.object({ date: day, today: day, from: day.optional() })
  .refine(({ date, from }) => !from || from <= date)
