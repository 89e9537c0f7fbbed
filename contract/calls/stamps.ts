import type * as told from '../records'
import type * as input from '../requests/stamps'
import type { In } from './types'

export interface StampCalls {
  'GET /stamps': { query: In<typeof input.monthQuery>, answer: told.StampMonth }
  'GET /stamps/collection': { answer: told.StampCollection }
  'GET /stamps/:date': { answer: told.StampDay }
  'PATCH /stamps/:date': { body: In<typeof input.dayBook>, answer: void }
}
