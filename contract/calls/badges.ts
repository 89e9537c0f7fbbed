import type * as told from '../records'
import type * as input from '../requests/badges'
import type { withToday } from '../requests/shared'
import type { In } from './types'

export interface BadgeCalls {
  'GET /achievements': { query: In<typeof withToday>, answer: told.AchievementList }
  'POST /achievements/seen': { body: In<typeof input.seenBadges>, answer: void }
}
