import type * as told from '../records'
import type * as input from '../requests/home'
import type { In } from './types'

export interface HomeCalls {
  'GET /home': { query: In<typeof input.homeQuery>, answer: told.HomeData }
  'GET /home/books': { answer: told.HomeBooks }
  'PUT /home/books': { body: In<typeof input.homeChoice>, answer: told.HomeBooks }
}
