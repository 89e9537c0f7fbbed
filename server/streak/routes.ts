/*
 * Connects reading and changing a reader's streak to `status.ts`. The client supplies `today`, in
 * the query or, for a change, in the body beside the settings.
 */
import * as input from '@contract/requests/streak'
import { localDate, withToday } from '../http/days'
import { Routes } from '../http/routes'
import { changeStreakSettings, loadStreakStatus } from './status'

export const streak = new Routes()

streak.reader('GET /streak', { query: withToday }, ({ db, reader, query }) => loadStreakStatus(db, reader.id, query.today))

streak.reader('PATCH /streak', { body: input.streakChange.extend({ today: localDate }) }, ({ db, reader, body }) =>
  changeStreakSettings(db, reader.id, body))
