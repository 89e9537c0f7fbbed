import { sql, type SQL } from 'drizzle-orm'
import type { MainGenre, StampStyle } from '@contract/keys'
import type { Day, Id } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { dayBooks, dayRules, readerSettings, readingLog, stamps, userBooks, works } from '../db/schema'
import { mainGenre } from '../records/books'
import { ReadingDays, type DayRule } from './readingDays'

/** The stamps of a reader, ready to be asked for streaks and states. */
export async function readingDays(db: Db, reader: Id): Promise<ReadingDays> {
  // Ten years of stamps come fastest as one text.
  const facts = await firstRow<{ style: StampStyle, stamps: string, rules: DayRule[] | null }>(db, sql`select
    (select stamp_style from ${readerSettings} where ${readerSettings.userId} = ${reader}) as style,
    array_to_string(array(select day from ${stamps} where ${stamps.userId} = ${reader} order by day), ',') as stamps,
    (select json_agg(json_build_object('day', day, 'threshold', threshold, 'dailyGoalMinutes', daily_goal_minutes,
      'freezes', freezes) order by day) from ${dayRules} where ${dayRules.userId} = ${reader}) as rules`)
  return new ReadingDays(facts?.stamps ? facts.stamps.split(',') : [], facts?.rules ?? [], facts?.style)
}

/** What was read on one day. */
export interface DayReading {
  day: Day
  minutes: number
  pages: number
  /** Whether a book came further, be it by a percentage. */
  progressed: boolean
  /** The book of the day: the reader's choice, else the one read longest. */
  userBookId: Id | null
  genre: MainGenre | null
}

/** The seconds of one day as its minutes. */
export const dayMinutes = (seconds: SQL) => sql<number>`least(1440, ((${seconds})::bigint + 30) / 60)::int`

/** The entries that count, for a query with `reading_log`: one whose page was put back may be left with nothing. */
export const hasReading = sql`(${readingLog.seconds} > 0 or ${readingLog.progressed})`

/** The days from one to another on which something was read, or for which the reader chose a book. */
export function dayReadings(db: Db, reader: Id, from: Day, to: Day): Promise<DayReading[]> {
  return rows(db, sql`
    select day::text as day, ${dayMinutes(sql`coalesce(read.seconds, 0)`)} as minutes,
      coalesce(read.pages, 0)::int as pages, coalesce(read.progressed, false) as progressed,
      ${userBooks.id} as "userBookId", case when ${works.id} is not null then ${mainGenre} end as genre
    from (
      select day, sum(seconds) as seconds, sum(pages) as pages, bool_or(progressed) as progressed,
        (array_agg(user_book_id order by seconds desc, pages desc, latest desc))[1] as most_read
      from (
        select day, user_book_id, sum(seconds) as seconds, sum(pages) as pages, bool_or(progressed) as progressed,
          max(created_at) as latest
        from ${readingLog} where ${readingLog.userId} = ${reader} and day between ${from} and ${to} and ${hasReading}
        group by day, user_book_id
      ) books
      group by day
    ) read
    full join (
      select day, user_book_id as chosen from ${dayBooks}
      where ${dayBooks.userId} = ${reader} and day between ${from} and ${to}
    ) choices using (day)
    left join ${userBooks} on ${userBooks.id} = coalesce(chosen, most_read)
    left join ${works} on ${works.id} = ${userBooks.workId}
    order by day`)
}
