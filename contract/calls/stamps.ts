/*
 * Types the calls for stamps by month, by day and as a collection. `/stamps/collection` also fits
 * the pattern `/stamps/:date`.
 */
import type * as records from '../records'
import type * as schemas from '../requests/stamps'
import type { In } from './types'

export interface StampCalls {
  'GET /stamps': { query: In<typeof schemas.monthQuery>, answer: records.StampMonth }
  'GET /stamps/collection': { answer: records.StampCollection }
  'GET /stamps/:date': { answer: records.StampDay }
  'PATCH /stamps/:date': { body: In<typeof schemas.dayBook>, answer: void }
}
