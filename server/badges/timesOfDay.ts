import { sql } from 'drizzle-orm'

// Conditions for the local hour at which a session began, in a query with `reading_log`.

/** From ten in the evening to four in the morning. */
export const isNight = sql`reading_log.hour in (22, 23, 0, 1, 2, 3)`

/** From four to seven in the morning. */
export const isEarlyMorning = sql`reading_log.hour in (4, 5, 6)`
