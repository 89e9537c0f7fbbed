import type * as told from '../records'
import type * as input from '../requests/recaps'
import type { In } from './types'

export interface RecapCalls {
  'GET /stats/year-review': { query: In<typeof input.yearReview>, answer: told.YearReview }
  'GET /top5/:year': { answer: told.Top5List }
  'PUT /top5/:year': { body: In<typeof input.top5>, answer: told.Top5List }
  'GET /recap': { query: In<typeof input.recap>, answer: told.RecapDay }
}
