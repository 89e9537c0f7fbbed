import type * as told from '../records'
import type { withToday } from '../requests/shared'
import type * as input from '../requests/streak'
import type { In } from './types'

export interface StreakCalls {
  'GET /streak': { query: In<typeof withToday>, answer: told.StreakStatus }
  'PATCH /streak': { body: In<typeof input.streakChange>, answer: told.StreakStatus }
}
