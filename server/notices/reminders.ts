import { sql, type SQL } from 'drizzle-orm'
import { readingDays } from '../days'
import type { Services } from '../services'
import { recipients } from './recipients'
import { sendNotice } from './send'

/** For an hour from a moment of the day on, so that a server that was away catches up. It never runs past midnight. */
const isTime = (hoursLater: number): SQL => sql`(time::time - reminder_time::time >= make_interval(hours => ${hoursLater})
  and time::time - reminder_time::time < make_interval(hours => ${hoursLater + 1}))`

const isUnread = sql`not exists (select from stamps where user_id = reader and stamps.day = readers.day::date)`

/** Reminds of reading at the reader's time, and an hour later of the streak, while the day has no stamp. */
export async function sendReminders(services: Services) {
  const { db } = services
  for (const reader of await recipients(db, 'reminderEnabled', sql`${isTime(0)} and ${isUnread}`)) {
    await sendNotice(services, reader, { kind: 'reminderEnabled', count: 1, path: '/home' })
  }
  for (const reader of await recipients(db, 'streakRisk', sql`${isTime(1)} and ${isUnread}`)) {
    const streak = (await readingDays(db, reader.id)).streak(reader.day)
    if (streak) await sendNotice(services, reader, { kind: 'streakRisk', count: streak, path: '/home' })
  }
}
