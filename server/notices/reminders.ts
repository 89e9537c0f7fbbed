import { sql, type SQL } from 'drizzle-orm'
import type { Services } from '../services'
import { readingDays } from '../streak'
import { isQuiet, recipients } from './recipients'
import { sendNotice } from './send'

/** For an hour from a moment of the day on, so that a server that was away catches up. It never runs past midnight. */
const isTime = (start: SQL): SQL => sql`(time::interval >= ${start} and time::interval < ${start} + interval '1 hour')`

const reminded = sql`readers.reminder_time::interval`

/** An hour after the reminder, but while the day can still be saved. */
const hourLater = sql`least(${reminded} + interval '1 hour', interval '23:50')`

/** Where that falls into the quiet hours, just before them. */
const warned = sql`(case when ${isQuiet(sql`left((${hourLater})::text, 5)`)}
  then (readers.quiet_from::time - interval '10 minutes')::interval else ${hourLater} end)`

const isUnread = sql`not exists (select from stamps where user_id = reader and stamps.day = readers.day::date)`

/** Reminds of reading at the reader's time, and later of the streak, while the day has no stamp. */
export async function sendReminders(services: Services) {
  const { db } = services
  for await (const reader of recipients(db, 'reminderEnabled', sql`${isTime(reminded)} and ${isUnread}`)) {
    await sendNotice(services, reader, { kind: 'reminderEnabled', count: 1, path: '/home' })
  }
  for await (const reader of recipients(db, 'streakRisk', sql`${isTime(warned)} and ${isUnread}`)) {
    const streak = (await readingDays(db, reader.id)).streak(reader.day)
    if (streak) await sendNotice(services, reader, { kind: 'streakRisk', count: streak, path: '/home' })
  }
}
