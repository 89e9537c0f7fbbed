/*
 * Types the calls for the year review, the yearly top five and the recap. Saving a top five
 * answers the same record as reading it.
 */
import type * as records from '../records'
import type * as schemas from '../requests/recaps'
import type { In } from './types'

export interface RecapCalls {
  'GET /stats/year-review': { query: In<typeof schemas.yearReview>, answer: records.YearReview }
  'GET /top5/:year': { answer: records.Top5List }
  'PUT /top5/:year': { body: In<typeof schemas.top5>, answer: records.Top5List }
  'GET /recap': { query: In<typeof schemas.recap>, answer: records.RecapDay }
}
