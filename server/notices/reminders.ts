import { sql, type SQL } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Db } from '../db'
import { pluralize, textsIn } from '../mail/texts'
import type { Services } from '../services'
import { loadCalendar, loadStreakKind } from '../streak'
import { findRecipients, mailsToday, maxMailsPerDay, warningTime, type Recipient } from './recipients'
import { sendNotice } from './send'

/** Mails are due for an hour, so that a server that was down can catch up, but never after midnight. */
const isWithinHourFrom = (start: SQL): SQL => sql`(time >= ${start} and time::interval < ${start}::interval + interval '1 hour')`

const hasNoStampToday = sql`not exists (select from stamps where user_id = reader and stamps.day = readers.day::date)`

/** Daily and weekly streaks both end after two weeks without a stamp, so older stamps don't matter. */
const mayHaveStreak = sql`exists (
  select from stamps where user_id = reader and stamps.day between readers.day::date - 14 and readers.day::date - 1)`

/** The day's last mail is reserved for the reminder if that is still to come. */
const leavesRoomForReminder = sql`(
  ${mailsToday} < ${maxMailsPerDay - 1} or not (readers.reminder_enabled and readers.reminder_time > time))`

// Kinds of notices have the names of the settings that turn them on.
const [dailyReminder, streakWarning] = ['reminderEnabled', 'streakRisk'] as const

/** Sends reminders at the time that each reader has chosen, and warns of streaks that would end today. */
export async function sendReminders(services: Services) {
  const { db } = services
  const isReminderDue = sql`${isWithinHourFrom(sql`readers.reminder_time`)} and ${hasNoStampToday}`
  for await (const reader of findRecipients(db, dailyReminder, isReminderDue)) {
    await sendNotice(services, reader, { kind: dailyReminder, count: 1, path: '/home' })
  }
  const isWarningDue = sql`
    ${isWithinHourFrom(warningTime)} and ${hasNoStampToday} and ${mayHaveStreak} and ${leavesRoomForReminder}`
  for await (const reader of findRecipients(db, streakWarning, isWarningDue)) {
    const text = await buildStreakWarning(db, reader)
    if (text) await sendNotice(services, reader, { kind: streakWarning, count: 1, text, path: '/home' })
  }
}

/** Returns null if the streak survives without reading today, for example thanks to a day off. */
async function buildStreakWarning(db: Db, { id, day, locale }: Recipient): Promise<string | null> {
  const kind = await loadStreakKind(db, id)
  const calendar = await loadCalendar(db, id, day)
  const streak = calendar.readingDays.streakOfKind(kind, day)
  const survivesWithoutReading = calendar.readingDays.streakOfKind(kind, addDays(day, 1)) > 0
  if (!streak || survivesWithoutReading) return null

  const { text: streakInDays, weeks: streakInWeeks, minutesLeft } = textsIn(locale).streakRisk
  const streakText = pluralize(kind === 'weekly' ? streakInWeeks : streakInDays, streak, locale)
  const minutesText = pluralize(minutesLeft, calendar.status(day).minutesLeft, locale)
  return `${streakText} ${minutesText}`
}
