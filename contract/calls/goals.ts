import type * as told from '../records'
import type * as input from '../requests/goals'
import type { In } from './types'

export interface GoalCalls {
  'GET /goals/plan': { query: In<typeof input.planQuery>, answer: told.GoalPlan }
  'PUT /goals/plan': { body: In<typeof input.plan>, answer: void }
  'PUT /me/goals': { body: In<typeof input.firstGoals>, answer: void }
}
