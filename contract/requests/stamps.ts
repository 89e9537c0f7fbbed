/*
 * Checks a query for a month and the choice of a book.
 */
import { z } from 'zod'
import { day, id, month } from './shared'

export const monthQuery = z.object({ month, today: day })

export const dayBook = z.object({ userBookId: id })
