import { sql, type SQL } from 'drizzle-orm'
import type { Locale, NotificationSwitch } from '@contract/keys'
import type { Day, Id } from '@contract/records'
import { isShuttingDown } from '../background'
import { ago, todayIn, dayMs, minuteMs, now } from '../clock'
import { rows, type Db } from '../db'
import { isInQuietHours, streakWarningTime } from './hours'

export interface Recipient {
  id: Id
  email: string
  name: string
  locale: Locale | null
  /** The current day in the reader's time zone. */
  day: Day
  /** The number of mails of all kinds that the reader has had today. */
  sent: number
  /** The time of the last mail of this kind, or a week ago if that is later. Only later news is sent. */
  since: string
}

const timeIn = (timeZone: string) =>
  new Intl.DateTimeFormat('en-GB', { timeZone, hour: '2-digit', minute: '2-digit' }).format(now())

/** The current day and time in each reader's time zone, as JSON. */
async function localTimes(db: Db): Promise<string> {
  const zones = await rows<{ timeZone: string }>(db, sql`select distinct time_zone as "timeZone" from users`)
  return JSON.stringify(zones.map(({ timeZone }) =>
    ({ zone: timeZone, day: todayIn(timeZone), time: timeIn(timeZone) })))
}

const maxNewsAgeMs = 7 * dayMs
export const maxMailsPerDay = 3

const switchColumns: Record<NotificationSwitch, SQL> = {
  reminderEnabled: sql`reminder_enabled`,
  streakRisk: sql`streak_risk`,
  buddyClub: sql`buddy_club`,
  friendRequests: sql`friend_requests`,
  achievements: sql`achievements`,
  authorReleases: sql`author_releases`,
}

/** Readers choose the time of the daily reminder themselves, so it ignores the quiet hours. */
const isAllowedNow = (kind: NotificationSwitch) =>
  kind === 'reminderEnabled' ? sql`true` : sql`not ${isInQuietHours(sql`time`)}`

/**
 * Yields readers who may get a mail of this kind now, until the server shuts down. They want it, aren't in quiet hours
 * that apply to it, and have had neither this kind nor three mails in all today. `isDue` is another condition. It may
 * use the columns that `selectPossibleRecipients` defines.
 */
export async function* findRecipients(db: Db, kind: NotificationSwitch, isDue: SQL): AsyncGenerator<Recipient> {
  const possibleRecipients = selectPossibleRecipients(kind, await localTimes(db))
  const dueReaders = await rows<Recipient>(db, sql`
    select reader as id, email, name, locale, day, mails_today as sent, instant(since) as since
    from (${possibleRecipients}) readers
    where ${mailsToday} < ${maxMailsPerDay} and ${isDue} order by reader`)
  for (const reader of dueReaders) {
    if (isShuttingDown()) return
    yield reader
  }
}

/** Columns for `isDue`: the number of mails that the reader has had today, and the time of their streak warning. */
export const mailsToday = sql`mails_today`
export const warningTime = sql`warning_time`

function selectPossibleRecipients(kind: NotificationSwitch, localTimesJson: string): SQL {
  const localClocks = sql`json_to_recordset(${localTimesJson}::json) as clock (zone text, day text, time text)`
  const mailCount = sql`(select count(*)::int from notices where user_id = users.id and key = clock.day)`
  const lastMailOfKind = sql`(select max(sent_at) from notices where user_id = users.id and kind = ${kind})`
  const hasHadKindToday = sql`exists (
    select from notices where user_id = users.id and kind = ${kind} and key = clock.day)`
  return sql`
    select users.id as reader, email, display_name as name, locale_of(users.id) as locale, clock.day, clock.time,
      reminder_enabled, reminder_time, ${streakWarningTime} as warning_time, ${mailCount} as mails_today,
      greatest(${ago(maxNewsAgeMs).toISOString()}::timestamptz, ${lastMailOfKind}) as since
    from users join reader_settings on user_id = users.id join ${localClocks} on zone = time_zone
    where ${switchColumns[kind]} and ${isAllowedNow(kind)} and erasure_at is null and blocked_at is null
      and not ${hasHadKindToday}`
}

/** Mails wait a little, since a reader who is online may see the news without them. */
export const newsDelayMs = 10 * minuteMs
export const newsCutoff = () => ago(newsDelayMs).toISOString()
