import { sql, type SQL } from 'drizzle-orm'
import type { MainGenre, StampStyle, StreakKind } from '@contract/keys'
import type { Day, Id } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { requireFound } from '../http/errors'
import { mainGenre } from '../records/bookRecords'
import { ReadingDays, type DayRule } from './readingDays'

/** Loads a reader's stamps and rules, from which streaks and days off are calculated. */
export async function loadReadingDays(db: Db, reader: Id): Promise<ReadingDays> {
  // Ten years of stamps load fastest as one string.
  const facts = await firstRow<{ style: StampStyle, stamps: string, rules: DayRule[] | null }>(db, sql`select
    (select stamp_style from reader_settings where reader_settings.user_id = ${reader}) as style,
    array_to_string(array(select day from stamps where stamps.user_id = ${reader} order by day), ',') as stamps,
    (select json_agg(json_build_object('day', day, 'threshold', threshold, 'dailyGoalMinutes', daily_goal_minutes,
      'freezes', freezes) order by day) from day_rules where day_rules.user_id = ${reader}) as rules`)
  return new ReadingDays(facts?.stamps ? facts.stamps.split(',') : [], facts?.rules ?? [], facts?.style)
}

/** Whether the reader's streak counts days or weeks. */
export async function loadStreakKind(db: Db, reader: Id): Promise<StreakKind> {
  const { kind } = requireFound(await firstRow<{ kind: StreakKind }>(db, sql`
    select streak_kind as kind from reader_settings where reader_settings.user_id = ${reader}`))
  return kind
}

export interface DaySummary {
  day: Day
  minutes: number
  pages: number
  /** Whether the reader got further in a book, in pages or percent. */
  progressed: boolean
  /** The book of the day: the reader's choice, else the one read longest. */
  userBookId: Id | null
  genre: MainGenre | null
}

/** Converts the seconds read on one day to minutes, at most 24 hours. */
export const dayMinutes = (seconds: SQL) => sql<number>`least(1440, ((${seconds})::bigint + 30) / 60)::int`

/** Whether a `reading_log` entry has any time or progress. A later correction can leave an entry without either. */
export const hasReadingActivity = sql`(reading_log.seconds > 0 or reading_log.progressed)`

/** The days of a period on which the reader read, or for which they chose a book. */
export function loadDaySummaries(db: Db, reader: Id, from: Day, to: Day): Promise<DaySummary[]> {
  const readingByDayAndBook = sql`
    select day, user_book_id, sum(seconds) as seconds, sum(pages) as pages, bool_or(progressed) as progressed,
      max(created_at) as latest
    from reading_log where reading_log.user_id = ${reader} and day between ${from} and ${to} and ${hasReadingActivity}
    group by day, user_book_id`
  const readingByDay = sql`
    select day, sum(seconds) as seconds, sum(pages) as pages, bool_or(progressed) as progressed,
      (array_agg(user_book_id order by seconds desc, pages desc, latest desc))[1] as most_read
    from (${readingByDayAndBook}) books group by day`
  const chosenBooks = sql`
    select day, user_book_id as chosen from day_books
    where day_books.user_id = ${reader} and day between ${from} and ${to}`
  return rows(db, sql`
    select day::text as day, ${dayMinutes(sql`coalesce(read.seconds, 0)`)} as minutes,
      coalesce(read.pages, 0)::int as pages, coalesce(read.progressed, false) as progressed,
      user_books.id as "userBookId", case when works.id is not null then ${mainGenre} end as genre
    from (${readingByDay}) read full join (${chosenBooks}) choices using (day)
    left join user_books on user_books.id = coalesce(chosen, most_read)
    left join works on works.id = user_books.work_id
    order by day`)
}
