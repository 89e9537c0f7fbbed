import { sql } from 'drizzle-orm'
import { readingLog, users } from '../db/schema'

// Sessions begun at odd hours, by the reader's own clock. Conditions for a query with `reading_log` and its `users`.

/** Takes its time over thousands of sessions, so each condition asks for it once. */
const hour = sql`date_part('hour', ${readingLog.at} at time zone ${users.timeZone})`

/** From ten in the evening to four in the morning. */
export const isNight = sql`(${readingLog.timed} and ${hour} in (22, 23, 0, 1, 2, 3))`

/** From four to seven in the morning. */
export const isEarly = sql`(${readingLog.timed} and ${hour} in (4, 5, 6))`
