/*
 * Types the calls for the discover feed, the bestseller lists and the reason for a suggested work,
 * and the two that send a dismissal or a quick rating and get no answer.
 */
import type * as records from '../records'
import type * as schemas from '../requests/discover'
import type { In } from './types'

export interface DiscoverCalls {
  'GET /discover': { query: In<typeof schemas.feedQuery>, answer: records.DiscoverPage }
  'GET /discover/bestsellers': { query: In<typeof schemas.bestsellersQuery>, answer: records.BestsellerLists }
  'GET /discover/why/:workId': { answer: records.DiscoverWhy }
  'POST /discover/dismiss': { body: In<typeof schemas.dismissal>, answer: void }
  'POST /discover/rate': { body: In<typeof schemas.quickRating>, answer: void }
}
