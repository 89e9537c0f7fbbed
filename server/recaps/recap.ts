import { sql } from 'drizzle-orm'
import type { Day, Id, RecapBook, RecapDay } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { userBooksWithJoins, coverUrl, isShareable } from '../records/bookRecords'
import { loadCalendar, hasReadingActivity } from '../streak'

interface RecapQuery { date: Day, today: Day, from?: Day }

export async function loadRecap(db: Db, reader: Id, { date, today, from }: RecapQuery): Promise<RecapDay> {
  const firstDay = from ?? date
  const isSingleDay = firstDay === date
  const calendar = await loadCalendar(db, reader, firstDay, date)
  const totals = await firstRow<{ sessions: number, daysRead: number }>(db, sql`
    select count(distinct coalesce(part_of, id)) filter (where seconds > 0)::int as sessions,
      count(distinct day)::int as "daysRead"
    from reading_log where reading_log.user_id = ${reader} and day between ${firstDay} and ${date} and ${hasReadingActivity}`)
  return {
    date,
    from: from ?? null,
    ...calendar.total,
    sessions: totals?.sessions ?? 0,
    daysRead: totals?.daysRead ?? 0,
    currentStreak: calendar.days.streak(today),
    books: await loadBooksRead(db, reader, firstDay, date),
    ...(isSingleDay && {
      state: calendar.stamp(date, today).state,
      kind: calendar.stamp(date, today).kind,
      goalMet: calendar.goalMet(date),
      goalMinutes: calendar.days.ruleOn(date).dailyGoalMinutes,
    }),
  }
}

/** The books that were read or finished in a period, most minutes first. */
function loadBooksRead(db: Db, reader: Id, from: Day, to: Day): Promise<RecapBook[]> {
  const logOfPeriod = sql`reading_log where reading_log.user_id = ${reader} and day between ${from} and ${to}`
  const readingByBook = sql`
    select user_book_id, sum(seconds) as seconds, sum(pages) as pages from ${logOfPeriod} group by user_book_id`
  const wasFinished = sql`(user_books.status = 'read' and coalesce(user_books.finished_on between ${from} and ${to}, false))`
  const idsOfFinishedBooks = sql`select id from user_books where user_books.user_id = ${reader} and ${wasFinished}`
  const idsOfBooksRead = sql`select user_book_id from ${logOfPeriod} and ${hasReadingActivity}`
  const authorNames = sql`array(select author ->> 'name' from json_array_elements(works.author_refs) author)`
  return rows(db, sql`
    select user_books.title, ${authorNames} as authors, ${coverUrl} as "coverUrl",
      round(coalesce(read.seconds, 0) / 60.0)::int as minutes, coalesce(read.pages, 0)::int as pages,
      ${wasFinished} as finished, ${isShareable} as shareable
    from ${userBooksWithJoins(reader)} left join (${readingByBook}) read on read.user_book_id = user_books.id
    where user_books.id in (${idsOfFinishedBooks} union ${idsOfBooksRead})
    order by minutes desc, pages desc, user_books.id`)
}
