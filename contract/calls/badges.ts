/*
 * Types the call that fetches the achievements, with the `withToday` query, and the one that marks
 * badges as seen.
 */
import type * as records from '../records'
import type * as schemas from '../requests/badges'
import type { withToday } from '../requests/shared'
import type { In } from './types'

export interface BadgeCalls {
  'GET /achievements': { query: In<typeof withToday>, answer: records.AchievementList }
  'POST /achievements/seen': { body: In<typeof schemas.seenBadges>, answer: void }
}
