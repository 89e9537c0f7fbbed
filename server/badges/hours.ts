import { sql } from 'drizzle-orm'
import { readingLog, users } from '../db/schema'

// Sessions begun at odd hours, by the reader's own clock. Conditions for a query with `reading_log` and its `users`.

const hour = sql`date_part('hour', ${readingLog.at} at time zone ${users.timeZone})`

/** From ten in the evening to four in the morning. */
export const isNight = sql`(${readingLog.timed} and (${hour} >= 22 or ${hour} < 4))`

/** From four to seven in the morning. */
export const isEarly = sql`(${readingLog.timed} and ${hour} between 4 and 6)`
