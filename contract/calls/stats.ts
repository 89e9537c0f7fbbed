/*
 * Types the calls for reading statistics by month, by year, for all time and in comparison. The
 * count takes the same `figureFilter` as the all-time figures but answers just a number of books.
 */
import type * as records from '../records'
import type * as schemas from '../requests/stats'
import type { In } from './types'

export interface StatsCalls {
  'GET /stats/month': { query: In<typeof schemas.monthStats>, answer: records.MonthStats }
  'GET /stats/year': { query: In<typeof schemas.yearStats>, answer: records.YearStats }
  'GET /stats/all': { query: In<typeof schemas.figureFilter>, answer: records.AllTimeStats }
  'GET /stats/count': { query: In<typeof schemas.figureFilter>, answer: { books: number } }
  'GET /stats/compare': { query: In<typeof schemas.comparison>, answer: records.StatsComparison }
}
