import { sql } from 'drizzle-orm'

// Sessions begun at odd hours, by the reader's own clock. Conditions for a query with `reading_log` and its `users`.

/** Takes its time over thousands of sessions, so each condition asks for it once. */
const hour = sql`date_part('hour', reading_log.at at time zone users.time_zone)`

/** From ten in the evening to four in the morning. */
export const isNight = sql`(reading_log.timed and ${hour} in (22, 23, 0, 1, 2, 3))`

/** From four to seven in the morning. */
export const isEarly = sql`(reading_log.timed and ${hour} in (4, 5, 6))`
