import { sql, type SQL } from 'drizzle-orm'
import { daysInMonth, isDay } from '@contract/days'
import type { Day, Id, Month, StampCandidate, StampDay, StampMonth } from '@contract/records'
import { todayIn } from '../clock'
import { rows, type Db } from '../db'
import { dayBooks } from '../db/schema'
import { toHours } from '../figures'
import type { Reader } from '../http/access'
import { ApiError } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { userBooksWithJoins, coverTint, coverUrl } from '../records/bookRecords'
import { loadCalendar, hasReadingActivity } from '../streak'

export async function loadStampMonth(db: Db, reader: Id, month: Month, today: Day): Promise<StampMonth> {
  const [firstDay, lastDay] = [`${month}-01`, `${month}-${daysInMonth(month)}`]
  const calendar = await loadCalendar(db, reader, firstDay, lastDay)
  const dayStamps = calendar.dayStamps(firstDay, lastDay, today)
  return {
    days: dayStamps,
    currentStreak: calendar.readingDays.streak(today),
    longestStreak: calendar.readingDays.longestStreak(),
    hoursInMonth: toHours(calendar.total.minutes),
    stampsInMonth: dayStamps.filter(({ state }) => state === 'stamp').length,
  }
}

/** The day is part of the path, so the response to an invalid one is `not_found`. */
function requireDay(day: string) {
  if (!isDay(day)) throw new ApiError('not_found')
}

export async function loadStampDay(db: Db, reader: Reader, day: Day): Promise<StampDay> {
  requireDay(day)
  const calendar = await loadCalendar(db, reader.id, day)
  const { minutes, userBookId } = calendar.summaryOn(day)
  const today = todayIn(reader.timeZone)
  // A device may be a day ahead of the stored time zone. The stamp of its day is shown, too.
  const todayOnDevice = day > today ? day : today
  const isStamped = calendar.readingDays.isStamped(day)
  return {
    kind: calendar.dayStamp(day, todayOnDevice).kind,
    minutes,
    goalMet: calendar.goalMet(day),
    userBookId,
    // There is no book to choose for a day without a stamp.
    candidates: isStamped ? await loadStampCandidates(db, reader.id, day, userBookId) : [],
  }
}

/** The books that a stamp can have: its current one, then those read that day, then others in progress that day. */
function loadStampCandidates(db: Db, reader: Id, day: Day, stampedBookId: Id | null): Promise<StampCandidate[]> {
  const isStampedBook = sql`user_books.id is not distinct from ${stampedBookId}::uuid`
  const wasReadThatDay = sql`reading_log.user_id = ${reader} and day = ${day} and ${hasReadingActivity}`
  const readingByBook = sql`
    select user_book_id, sum(seconds) as seconds, sum(pages) as pages_read
    from reading_log where ${wasReadThatDay} group by user_book_id`
  const candidateIds = sql`
    select id from user_books where user_books.user_id = ${reader} and ${wasInProgressOn(day)}
    union select user_book_id from reading_log where ${wasReadThatDay}
    union select ${stampedBookId}::uuid`
  const oneReadingOfEachWork = sql`
    select distinct on (user_books.work_id)
      user_books.id as "userBookId", user_books.title, ${coverUrl} as "coverUrl", ${coverTint} as "coverTint",
      user_books.started_on::text as "startedOn", seconds, pages_read, ${isStampedBook} as is_stamped_book,
      case when ${isStampedBook} then 'stamped' when seconds is not null then 'session' else 'reading' end as reason
    from ${userBooksWithJoins(reader)} left join (${readingByBook}) read on user_book_id = user_books.id
    where user_books.id in (${candidateIds})
    order by user_books.work_id, is_stamped_book desc, seconds desc nulls last, user_books.reread_index desc`
  return rows(db, sql`
    select "userBookId", title, "coverUrl", "coverTint", reason,
      case reason when 'reading' then "startedOn" end as "startedOn"
    from (${oneReadingOfEachWork}) books
    order by is_stamped_book desc, reason = 'session' desc, seconds desc, pages_read desc, "startedOn" desc nulls last,
      "userBookId"`)
}

function wasInProgressOn(day: Day): SQL {
  // An imported book that is being read may lack a start date.
  const startDay = sql`coalesce(user_books.started_on, case user_books.status when 'reading' then user_books.added_on end)`
  const wasReadSince = sql`exists (
    select from reading_log where reading_log.user_book_id = user_books.id and day >= ${day} and ${hasReadingActivity})`
  // Paused and DNF books were in progress until they were last read.
  return sql`${startDay} <= ${day} and case user_books.status
    when 'reading' then true
    when 'read' then user_books.finished_on >= ${day}
    when 'tbr' then false
    else ${wasReadSince} end`
}

/** Sets the book of a day, whose genre decides the design of the stamp. */
export function chooseDayBook(db: Db, reader: Reader, day: Day, userBookId: Id): Promise<void> {
  return libraryTransaction(db, reader.id, async tx => {
    const { candidates } = await loadStampDay(tx, reader, day)
    if (!candidates.some(candidate => candidate.userBookId === userBookId)) throw new ApiError('not_found')
    await tx.insert(dayBooks).values({ userId: reader.id, day, userBookId })
      .onConflictDoUpdate({ target: [dayBooks.userId, dayBooks.day], set: { userBookId } })
  })
}
