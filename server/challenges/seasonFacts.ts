import { sql, type SQL } from 'drizzle-orm'
import type { Day, Id } from '@contract/records'
import type { SeasonSpan } from '@contract/seasons'
import { sqlArray, rows, type Db } from '../db'
import { users } from '../db/schema'
import { isFinishedSince } from '../social/reads/sharedReads'
import { dayMinutes } from '../streak'
import { isFriend, seesBook, seesProgress } from '../visibility'

interface BookDay {
  day: Day
  title: string
}

/** The facts from which the tasks of a season are calculated. All lists are sorted by day. */
export interface SeasonFacts {
  reader: Id
  /** The first day of the season. */
  start: Day
  stamps: number
  started: BookDay[]
  finished: BookDay[]
  minutes: { day: Day, minutes: number }[]
  /** Books finished in a shared read. */
  together: BookDay[]
  /** Whether a shared read is under way. */
  isTogether: boolean
}

/** The memberships of readers who are in a shared read or have finished it, for a `from` clause. */
export const memberships = sql`read_members membership join group_reads on group_reads.id = membership.read_id
  and (membership.status = 'joined' or membership.finished_on is not null)`

export const isWithOthers = sql`exists (
  select from read_members other where other.read_id = membership.read_id and other.user_id <> membership.user_id
    and (other.status = 'joined' or other.finished_on is not null))`

/** Whether a reading counts for the shared read: it was finished after the reader was invited or joined. */
const wasFinishedForRead = isFinishedSince(sql`least(membership.invited_at, membership.joined_at)`)

const wasReadTogether = sql`exists (
  select from ${memberships}
  where membership.user_id = users.id and group_reads.work_id = user_books.work_id and ${wasFinishedForRead}
    and (${isWithOthers} or user_books.finished_on <= (fellow_until at time zone users.time_zone)::date))`

function isReadingTogether(today: Day): SQL {
  const hasGivenUp = sql`(user_books.newest and user_books.status = 'dnf')`
  const isDoneWithBook = sql`exists (
    select from user_books
    where user_books.user_id = users.id and user_books.work_id = group_reads.work_id
      and (${wasFinishedForRead} or ${hasGivenUp}))`
  return sql`exists (
    select from ${memberships}
    where membership.user_id = users.id and membership.finished_on is null and ended_at is null and starts_on <= ${today}
      and ${isWithOthers} and not ${isDoneWithBook})`
}

const inSeason = (day: SQL) => sql`${day} between season.start and season."end"`

/** The reader's facts for each season. */
export function loadSeasonFactsOfReader(
  db: Db, reader: Id, seasons: readonly SeasonSpan[], today: Day,
): Promise<SeasonFacts[]> {
  return loadSeasonFacts(db, sql`users.id = ${reader}`, sql`true`, seasons, today)
}

/** The facts of friends whose progress the reader may see. Private books don't count. */
export function loadSeasonFactsOfFriends(db: Db, reader: Id, season: SeasonSpan, today: Day): Promise<SeasonFacts[]> {
  const isVisibleFriend = sql`${isFriend(reader, users.id)} and ${seesProgress(reader)}`
  return loadSeasonFacts(db, isVisibleFriend, seesBook(reader), [season], today)
}

/** `readerCondition` applies to `users` and `reader_settings`, `bookCondition` to `user_books`. */
function loadSeasonFacts(
  db: Db, readerCondition: SQL, bookCondition: SQL, seasons: readonly SeasonSpan[], today: Day,
): Promise<SeasonFacts[]> {
  const bookDays = (day: SQL, condition: SQL) => sql`(
    select coalesce(json_agg(json_build_object('day', ${day}, 'title', user_books.title) order by ${day}, user_books.id), '[]')
    from user_books
    where user_books.user_id = users.id and ${inSeason(day)} and ${condition} and ${bookCondition})`
  const minutesByDay = sql`
    select day, ${dayMinutes(sql`sum(seconds)`)} as minutes
    from reading_log join user_books on user_books.id = reading_log.user_book_id
    where reading_log.user_id = users.id and ${inSeason(sql`day`)} and ${bookCondition}
    group by day`
  const minutesAsJson = sql`(
    select coalesce(json_agg(json_build_object('day', day, 'minutes', minutes) order by day), '[]')
    from (${minutesByDay}) days)`
  const startDays = sqlArray(seasons.map(({ start }) => start), 'date')
  const endDays = sqlArray(seasons.map(({ end }) => end), 'date')
  return rows(db, sql`
    select users.id as reader, season.start::text as start,
      (select count(*)::int from stamps where stamps.user_id = users.id and ${inSeason(sql`day`)}) as stamps,
      ${bookDays(sql`user_books.started_from_tbr_on`, sql`true`)} as started,
      ${bookDays(sql`user_books.finished_on`, sql`user_books.status = 'read'`)} as finished,
      ${minutesAsJson} as minutes,
      ${bookDays(sql`user_books.finished_on`, wasReadTogether)} as together,
      ${isReadingTogether(today)} as "isTogether"
    from users join reader_settings on reader_settings.user_id = users.id
      cross join unnest(${startDays}, ${endDays}) as season (start, "end")
    where ${readerCondition}`)
}
