/*
 * Types the calls that read and change the streak; both answer a `StreakStatus`, so a change needs
 * no second request.
 */
import type * as records from '../records'
import type { withToday } from '../requests/shared'
import type * as schemas from '../requests/streak'
import type { In } from './types'

export interface StreakCalls {
  'GET /streak': { query: In<typeof withToday>, answer: records.StreakStatus }
  'PATCH /streak': { body: In<typeof schemas.streakChange>, answer: records.StreakStatus }
}
