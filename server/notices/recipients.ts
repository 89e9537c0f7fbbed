import { sql, type SQL } from 'drizzle-orm'
import type { Locale, NotificationSwitch } from '@contract/keys'
import type { Day, Id } from '@contract/records'
import { isShuttingDown } from '../background'
import { ago, todayIn, dayLength, minute, now } from '../clock'
import { rows, type Db } from '../db'
import { isInQuietHours, streakWarningTime } from './hours'

export interface Recipient {
  id: Id
  email: string
  name: string
  locale: Locale | null
  /** The day it is for them. */
  day: Day
  /** Mails of today, of all kinds. */
  sent: number
  /** News up to here have been told: the last mail of this kind, or a week ago. */
  since: string
}

const timeIn = (timeZone: string) =>
  new Intl.DateTimeFormat('en-GB', { timeZone, hour: '2-digit', minute: '2-digit' }).format(now())

/** What the clocks show where readers live. */
async function localTimes(db: Db): Promise<string> {
  const zones = await rows<{ timeZone: string }>(db, sql`select distinct time_zone as "timeZone" from users`)
  return JSON.stringify(zones.map(({ timeZone }) =>
    ({ zone: timeZone, day: todayIn(timeZone), time: timeIn(timeZone) })))
}

const maxNewsAgeMs = 7 * dayLength
export const maxMailsPerDay = 3

const switchColumns: Record<NotificationSwitch, SQL> = {
  reminderEnabled: sql`reminder_enabled`,
  streakRisk: sql`streak_risk`,
  buddyClub: sql`buddy_club`,
  friendRequests: sql`friend_requests`,
  achievements: sql`achievements`,
  authorReleases: sql`author_releases`,
}

/** The time of the daily reminder is the reader's own choice: it also holds in the quiet hours. */
const isAllowedNow = (kind: NotificationSwitch) =>
  kind === 'reminderEnabled' ? sql`true` : sql`not ${isInQuietHours(sql`time`)}`

/**
 * Who may get a mail of a kind now, one after another until the server ends: wants it, is not in the quiet hours, and
 * has had neither one of this kind nor three of any kind today. `isDue` asks for more, with the `reader` (an id), their
 * `day`, `time`, `reminder_time`, `warned` and `since`.
 */
export async function* findRecipients(db: Db, kind: NotificationSwitch, isDue: SQL): AsyncGenerator<Recipient> {
  const dueReaders = await rows<Recipient>(db, sql`
    select reader as id, email, name, locale, day, sent, instant(since) as since from (
      select users.id as reader, email, display_name as name, locale_of(users.id) as locale, clock.day, clock.time,
        reminder_enabled, reminder_time, ${streakWarningTime} as warned,
        (select count(*)::int from notices where user_id = users.id and key = clock.day) as sent,
        greatest(${ago(maxNewsAgeMs).toISOString()}::timestamptz, (
          select max(sent_at) from notices where user_id = users.id and kind = ${kind})) as since
      from users join reader_settings on user_id = users.id
        join json_to_recordset(${await localTimes(db)}::json) as clock (zone text, day text, time text) on zone = time_zone
      where ${switchColumns[kind]} and ${isAllowedNow(kind)} and erasure_at is null and blocked_at is null
        and not exists (select from notices where user_id = users.id and kind = ${kind} and key = clock.day)
    ) readers
    where sent < ${maxMailsPerDay} and ${isDue}
    order by reader`)
  for (const reader of dueReaders) {
    if (isShuttingDown()) return
    yield reader
  }
}

/** News wait a little, for a reader who is here may see them without a mail. */
export const newsDelayMs = 10 * minute
export const newsCutoff = () => ago(newsDelayMs).toISOString()
