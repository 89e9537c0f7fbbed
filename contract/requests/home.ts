/*
 * Checks the date of a query and a choice of up to two different ids.
 */
import { z } from 'zod'
import { day, distinct, id } from './shared'

export const homeQuery = z.object({ date: day })
export const homeChoice = z.object({ chosen: distinct(id, 2) })
