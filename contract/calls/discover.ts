import type * as told from '../records'
import type * as input from '../requests/discover'
import type { In } from './types'

export interface DiscoverCalls {
  'GET /discover': { query: In<typeof input.feedQuery>, answer: told.DiscoverPage }
  'GET /discover/bestsellers': { query: In<typeof input.bestsellersQuery>, answer: told.BestsellerLists }
  'GET /discover/why/:workId': { answer: told.DiscoverWhy }
  'POST /discover/dismiss': { body: In<typeof input.dismissal>, answer: void }
  'POST /discover/rate': { body: In<typeof input.quickRating>, answer: void }
}
