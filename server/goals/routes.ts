/*
 * Connects the goal plan to HTTP: one route reads it, and two save it through the same function.
 */
import * as input from '@contract/requests/goals'
import { todayIn } from '../clock'
import { localDate } from '../http/days'
import { Routes } from '../http/routes'
import { loadGoalPlan, saveGoals } from './plan'

export const goals = new Routes()

goals.reader('GET /goals/plan', { query: input.planQuery }, ({ db, reader, query: { year, today } }) =>
  loadGoalPlan(db, reader.id, year ?? Number(today.slice(0, 4)), today))

goals.reader('PUT /goals/plan', { body: input.plan.extend({ today: localDate }) },
  ({ db, reader, body: { today, ...goals } }) => saveGoals(db, reader.id, goals, today))

// Unlike the route above, this one takes the day from the server's clock, in the reader's stored
// time zone.
goals.reader('PUT /me/goals', { body: input.firstGoals }, ({ db, reader, body }) =>
  saveGoals(db, reader.id, body, todayIn(reader.timeZone)))
