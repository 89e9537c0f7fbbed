import { sql, type SQL } from 'drizzle-orm'
import { thresholdMinutes } from '../streak'

// Conditions and times for mails, for queries with `reader_settings`.

/** Whether a time of day lies in the quiet hours. */
export const isInQuietHours = (time: SQL): SQL => sql`(case when reader_settings.quiet_from <= reader_settings.quiet_to
  then ${time} >= reader_settings.quiet_from and ${time} < reader_settings.quiet_to
  else ${time} >= reader_settings.quiet_from or ${time} < reader_settings.quiet_to end)`

/** The longest time that a reader may have to read for the day's stamp. */
const minutesNeeded = sql`case threshold when 'goal' then reader_settings.daily_goal_minutes
  else ${Math.max(...Object.values(thresholdMinutes))}::int end`

/** The latest time that leaves enough time before midnight to read the mail and earn the stamp. */
const latestTime = sql`(interval '23:50' - (${minutesNeeded}) * interval '1 minute')`

const hourAfterReminder = sql`least(reader_settings.reminder_time::interval + interval '1 hour', ${latestTime})`
const justBeforeQuietHours = sql`least((reader_settings.quiet_from::time - interval '10 minutes')::interval, ${latestTime})`

const asTimeText = (time: SQL) => sql<string>`left((${time})::text, 5)`

/** When readers are warned of a streak at risk: an hour after the reminder, or before quiet hours that include it. */
export const streakWarningTime = asTimeText(sql`
  case when ${isInQuietHours(asTimeText(hourAfterReminder))} then ${justBeforeQuietHours} else ${hourAfterReminder} end`)
