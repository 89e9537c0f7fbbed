/*
 * Types the calls that read and save a goal plan and set the first goals; neither `PUT` returns a
 * record.
 */
import type * as records from '../records'
import type * as schemas from '../requests/goals'
import type { In } from './types'

export interface GoalCalls {
  'GET /goals/plan': { query: In<typeof schemas.planQuery>, answer: records.GoalPlan }
  'PUT /goals/plan': { body: In<typeof schemas.plan>, answer: void }
  'PUT /me/goals': { body: In<typeof schemas.firstGoals>, answer: void }
}
