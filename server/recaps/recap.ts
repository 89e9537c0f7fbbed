import { sql } from 'drizzle-orm'
import type { Day, Id, RecapBook, RecapDay } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { userBooksWithJoins, coverUrl, isShareable } from '../records/bookRecords'
import { loadCalendar, hasReadingActivity } from '../streak'

interface RecapQuery { date: Day, today: Day, from?: Day }

export async function recap(db: Db, reader: Id, { date, today, from }: RecapQuery): Promise<RecapDay> {
  const firstDay = from ?? date
  const period = await loadCalendar(db, reader, firstDay, date)
  const totals = await firstRow<{ sessions: number, daysRead: number }>(db, sql`
    select count(distinct coalesce(part_of, id)) filter (where seconds > 0)::int as sessions,
      count(distinct day)::int as "daysRead"
    from reading_log where reading_log.user_id = ${reader} and day between ${firstDay} and ${date} and ${hasReadingActivity}`)
  return {
    date,
    from: from ?? null,
    ...period.total,
    sessions: totals?.sessions ?? 0,
    daysRead: totals?.daysRead ?? 0,
    currentStreak: period.days.streak(today),
    books: await booksRead(db, reader, firstDay, date),
    ...(firstDay === date && {
      state: period.stamp(date, today).state,
      kind: period.stamp(date, today).kind,
      goalMet: period.goalMet(date),
      goalMinutes: period.days.ruleOn(date).dailyGoalMinutes,
    }),
  }
}

/** The books that were read or finished in a period, most minutes first. */
function booksRead(db: Db, reader: Id, from: Day, to: Day): Promise<RecapBook[]> {
  const wasFinished = sql`(user_books.status = 'read' and coalesce(user_books.finished_on between ${from} and ${to}, false))`
  return rows(db, sql`
    select user_books.title, array(select author ->> 'name' from json_array_elements(works.author_refs) author) as authors,
      ${coverUrl} as "coverUrl", round(coalesce(read.seconds, 0) / 60.0)::int as minutes,
      coalesce(read.pages, 0)::int as pages, ${wasFinished} as finished, ${isShareable} as shareable
    from ${userBooksWithJoins(reader)} left join (
      select user_book_id, sum(seconds) as seconds, sum(pages) as pages from reading_log
      where reading_log.user_id = ${reader} and day between ${from} and ${to} group by user_book_id
    ) read on user_book_id = user_books.id
    where user_books.id in (
      select id from user_books where user_books.user_id = ${reader} and ${wasFinished}
      union select user_book_id from reading_log
        where reading_log.user_id = ${reader} and day between ${from} and ${to} and ${hasReadingActivity})
    order by minutes desc, pages desc, user_books.id`)
}
