/*
 * Adds up a reader's activity on one day, or in a period that ends on `date`, and lists the books
 * behind it. The totals come from the calendar, the sessions and days from the reading log, and
 * the books from a query of their own, all for the same range, including its first and last day.
 * `today` doesn't limit that range; it matters only for the streak and the stamp.
 */
import { sql } from 'drizzle-orm'
import type { Day, Id, RecapBook, RecapDay } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { userBooksWithJoins, coverUrl, isShareable } from '../records/bookRecords'
import { loadCalendar, hasReadingActivity, type Calendar } from '../streak'

interface RecapQuery { date: Day, today: Day, from?: Day }

export async function loadRecap(db: Db, reader: Id, { date, today, from }: RecapQuery): Promise<RecapDay> {
  // Without `from`, the range is just `date`. If `from` equals `date`, the result also counts as a
  // single day and includes the stamp and the goal.
  const [firstDay, lastDay] = [from ?? date, date]
  const isSingleDay = firstDay === lastDay
  const calendar = await loadCalendar(db, reader, firstDay, lastDay)
  // Entries with the same `part_of` count as one session, together with the entry that it names:
  // if entries 8 and 9 are part of 7, the three make one session. Entries without seconds add no
  // session, but their day still counts if `hasReadingActivity` admits them.
  const totals = await firstRow<{ sessions: number, daysRead: number }>(db, sql`
    select count(distinct coalesce(part_of, id)) filter (where seconds > 0)::int as sessions,
      count(distinct day)::int as "daysRead"
    from reading_log
    where reading_log.user_id = ${reader} and day between ${firstDay} and ${lastDay} and ${hasReadingActivity}`)
  // Spreading `false` adds nothing, so the result for a longer period lacks the fields for the
  // stamp and the goal instead of having them as null.
  return {
    date,
    from: from ?? null,
    ...calendar.total,
    sessions: totals?.sessions ?? 0,
    daysRead: totals?.daysRead ?? 0,
    currentStreak: calendar.readingDays.streak(today),
    books: await loadBooksRead(db, reader, firstDay, lastDay),
    ...(isSingleDay && stampAndGoalOn(date, calendar, today)),
  }
}

function stampAndGoalOn(day: Day, calendar: Calendar, today: Day) {
  const { state, kind } = calendar.dayStamp(day, today)
  return { state, kind, goalMet: calendar.goalMet(day), goalMinutes: calendar.readingDays.ruleOn(day).dailyGoalMinutes }
}

/** The books that were read or finished in a period, most minutes first. */
function loadBooksRead(db: Db, reader: Id, from: Day, to: Day): Promise<RecapBook[]> {
  const isInPeriod = sql`reading_log.user_id = ${reader} and day between ${from} and ${to}`
  // The log is summed for each book before the join, so that a book with several entries still
  // gives one row.
  const readingByBook = sql`
    select user_book_id, sum(seconds) as seconds, sum(pages) as pages
    from reading_log where ${isInPeriod} group by user_book_id`
  // Without a finish date, `between` gives null, which `coalesce` turns into false.
  const wasFinished = sql`(user_books.status = 'read' and coalesce(user_books.finished_on between ${from} and ${to}, false))`
  const idsOfFinishedBooks = sql`select id from user_books where user_books.user_id = ${reader} and ${wasFinished}`
  const idsOfBooksRead = sql`select user_book_id from reading_log where ${isInPeriod} and ${hasReadingActivity}`
  const authorNames = sql`array(select author ->> 'name' from json_array_elements(works.author_refs) author)`
  // The left join keeps books that were finished in the period without an entry in the log; they
  // get 0 minutes and 0 pages. Sorting uses the rounded minutes: 65 and 85 seconds both become 1,
  // so the pages decide, and then the id keeps the order stable.
  return rows(db, sql`
    select user_books.title, ${authorNames} as authors, ${coverUrl} as "coverUrl",
      round(coalesce(read.seconds, 0) / 60.0)::int as minutes, coalesce(read.pages, 0)::int as pages,
      ${wasFinished} as finished, ${isShareable} as shareable
    from ${userBooksWithJoins(reader)} left join (${readingByBook}) read on read.user_book_id = user_books.id
    where user_books.id in (${idsOfFinishedBooks} union ${idsOfBooksRead})
    order by minutes desc, pages desc, user_books.id`)
}
