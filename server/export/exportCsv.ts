/*
 * Turns one chosen set of a reader's data into CSV text. A table keyed by set name pairs a list of
 * column names with the rows for that set, and `formatCsv` receives both. Camel-case aliases are
 * quoted in the SQL because Postgres would fold an unquoted `startedOn` to lower case, and it
 * would no longer match its column name.
 */
import { sql } from 'drizzle-orm'
import type { ExportSet } from '@contract/keys'
import type { Day, Id } from '@contract/records'
import { rows, type Db } from '../db'
import { roundedMinutes } from '../records/jsonObject'
import { hasReadingActivity } from '../streak'
import { formatCsv } from './csv'
import { loadStampRows } from './stamps'

/** The names of a work's authors, for queries that contain the table `works`. */
const authorNames = sql`array(
  select name from work_authors join authors on authors.id = author_id where work_id = works.id order by place)`

/** The names of a book's custom shelves, for queries that contain the table `user_books`. */
const shelfNames = sql`array(
  select name from shelf_books join custom_shelves on custom_shelves.id = shelf_id
  where user_book_id = user_books.id order by custom_shelves.created_at, custom_shelves.id)`

/** Whether the book was finished in a session: the last one on its finish date before it was marked as read. */
const isFinishingSession = sql`(status = 'read' and day = finished_on and at = max(at)
  filter (where seconds > 0 and at <= coalesce(marked_read_at, at)) over (partition by user_book_id, day))`

/**
 * The `Record` type makes the compiler demand a loader for each `ExportSet` key. They share one
 * signature, although only `stamps` needs `today`.
 */
const exportBySet: Record<ExportSet, (db: Db, reader: Id, today: Day) => Promise<string>> = {
  books: async (db, reader) => formatCsv([
    'title', 'authors', 'isbn', 'status', 'format', 'rating', 'startedOn', 'finishedOn', 'progressPage', 'pageCount',
    'percent', 'minutesTotal', 'rereadIndex', 'shelves', 'tags', 'createdAt',
  ], await rows<Record<string, string>>(db, sql`
    select user_books.title, ${authorNames} as authors, isbn, status, format, rating, started_on::text as "startedOn",
      finished_on::text as "finishedOn", progress_page as "progressPage", total_pages as "pageCount",
      percent, ${roundedMinutes(sql`seconds_read`)} as "minutesTotal", reread_index as "rereadIndex", ${shelfNames} as shelves, tags,
      instant(user_books.created_at) as "createdAt"
    from user_books join works on works.id = work_id
    where user_id = ${reader} order by user_books.created_at, user_books.id`)),

  // A finishing session ends at the book's `progress_page`. Other rows use `end_page`, or
  // `start_page` without one, and rows with a `part_of` stay empty. With sessions at 09:00 and
  // 21:00 on the finish date and the book marked as read at 21:30, the 21:00 row gets
  // `progress_page`; marked at 20:00, the 09:00 row does.
  sessions: async (db, reader) => formatCsv([
    'date', 'title', 'startedAt', 'minutes', 'startPage', 'endPage',
  ], await rows<Record<string, string>>(db, sql`
    select day::text as date, user_books.title, instant(at) as "startedAt", ${roundedMinutes(sql`seconds`)} as minutes,
      start_page as "startPage", case
        when ${isFinishingSession} then progress_page
        when part_of is null then coalesce(end_page, start_page) end as "endPage"
    from reading_log join user_books on user_books.id = user_book_id
    where reading_log.user_id = ${reader} and ${hasReadingActivity} order by at, day, reading_log.id`)),

  // Each warning becomes text such as "grief (mild)". A review without warnings gets an empty
  // array.
  reviews: async (db, reader) => formatCsv([
    'title', 'rating', 'text', 'moods', 'pace', 'drivenBy', 'warnings', 'createdAt',
  ], await rows<Record<string, string>>(db, sql`
    select user_books.title, rating, text, moods, pace, driven_by as "drivenBy",
      array(select topic || ' (' || strength || ')'
        from json_to_recordset(warnings::json) as warnings (topic text, strength text)) as warnings,
      instant(reviews.created_at) as "createdAt"
    from reviews join user_books on user_books.id = user_book_id
    where user_id = ${reader} order by reviews.created_at, user_book_id`)),

  // Shares its rows with the JSON export, so both list the same days.
  stamps: async (db, reader, today) =>
    formatCsv(['date', 'minutes', 'state', 'kind', 'title'], await loadStampRows(db, reader, today)),
}

export const exportCsv = (db: Db, reader: Id, set: ExportSet, today: Day) => exportBySet[set](db, reader, today)
