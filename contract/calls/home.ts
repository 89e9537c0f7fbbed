/*
 * Types the calls for the home page and its choice of books; reading and saving that choice both
 * answer `HomeBooks`.
 */
import type * as records from '../records'
import type * as schemas from '../requests/home'
import type { In } from './types'

export interface HomeCalls {
  'GET /home': { query: In<typeof schemas.homeQuery>, answer: records.HomeData }
  'GET /home/books': { answer: records.HomeBooks }
  'PUT /home/books': { body: In<typeof schemas.homeChoice>, answer: records.HomeBooks }
}
