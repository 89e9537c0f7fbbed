import type * as told from '../records'
import type * as input from '../requests/stats'
import type { In } from './types'

export interface StatsCalls {
  'GET /stats/month': { query: In<typeof input.monthStats>, answer: told.MonthStats }
  'GET /stats/year': { query: In<typeof input.yearStats>, answer: told.YearStats }
  'GET /stats/all': { query: In<typeof input.figureFilter>, answer: told.AllTimeStats }
  'GET /stats/count': { query: In<typeof input.figureFilter>, answer: { books: number } }
  'GET /stats/compare': { query: In<typeof input.comparison>, answer: told.StatsComparison }
}
