import { sql, type SQL } from 'drizzle-orm'
import { pad } from '@contract/days'
import type { Format, MainGenre, Mood } from '@contract/keys'
import type { Day, Id } from '@contract/records'
import { sqlArray } from '../db'
import { bookFormat, mainGenre } from '../records/bookRecords'
import { seesBook, seesReview } from '../visibility'

/** Limits which books and hours count. An omitted field doesn't limit them. */
export interface FigureFilter {
  from?: Day
  to?: Day
  kind?: 'fiction' | 'nonfiction'
  genre?: MainGenre
  mood?: Mood
  formats?: Format[]
}

/** Whose figures are calculated, and for whom. Books that the viewer may not see don't count. */
export interface FigureScope {
  reader: Id
  viewer?: Id
}

/** Limits a filter to a period. */
export function limitToPeriod(filter: FigureFilter, from: Day, to: Day): FigureFilter & { from: Day, to: Day } {
  return {
    ...filter,
    from: filter.from && filter.from > from ? filter.from : from,
    to: filter.to && filter.to < to ? filter.to : to,
  }
}

export const limitToYear = (filter: FigureFilter, year: number) =>
  limitToPeriod(filter, `${pad(year, 4)}-01-01`, `${pad(year, 4)}-12-31`)

/** The conditions of a filter, except for its dates, in a query with `user_books`. */
function bookConditions({ reader, viewer }: FigureScope, { kind, genre, mood, formats }: FigureFilter): SQL[] {
  const isNonfiction = sql`works.genres && array['nonfiction', 'biography']`
  const conditions: SQL[] = []
  if (viewer && viewer !== reader) conditions.push(seesBook(viewer))
  if (kind === 'nonfiction') conditions.push(hasWork(isNonfiction))
  if (kind === 'fiction') conditions.push(hasWork(sql`not ${isNonfiction}`))
  if (genre) conditions.push(hasWork(sql`${mainGenre} = ${genre}`))
  if (formats) conditions.push(sql`${bookFormat} = any(${sqlArray(formats, 'text')})`)
  if (mood) conditions.push(hasMood(mood, viewer ?? reader))
  return conditions
}

const hasWork = (condition: SQL) =>
  sql`exists (select from works where works.id = user_books.work_id and ${condition})`

/** Whether the reader's review names a mood. Reviews that the viewer may not read are ignored. */
function hasMood(mood: Mood, viewer: Id): SQL {
  return sql`exists (
    select from reviews join reader_settings on reader_settings.user_id = user_books.user_id
    where reviews.user_book_id = user_books.id and ${mood} = any(reviews.moods) and ${seesReview(viewer)})`
}

function dateConditions(day: SQL, { from, to }: FigureFilter): SQL[] {
  return [...(from ? [sql`${day} >= ${from}`] : []), ...(to ? [sql`${day} <= ${to}`] : [])]
}

/** The condition for finished books, in a query with `user_books`. */
export function finishedConditions(scope: FigureScope, filter: FigureFilter): SQL {
  return allOf(
    sql`user_books.user_id = ${scope.reader}`, sql`user_books.status = 'read'`,
    ...dateConditions(sql`user_books.finished_on`, filter), ...bookConditions(scope, filter),
  )
}

/** The condition for books put on the TBR, whatever their status is now, in a query with `user_books`. */
export function tbrConditions(scope: FigureScope, filter: FigureFilter): SQL {
  return allOf(
    sql`user_books.user_id = ${scope.reader}`, sql`user_books.tbr_on is not null`,
    ...dateConditions(sql`user_books.tbr_on`, filter), ...bookConditions(scope, filter),
  )
}

/** The condition for the reading that counts, in a query with `reading_log`. */
export function readingLogConditions(scope: FigureScope, filter: FigureFilter): SQL {
  const conditions = [sql`reading_log.user_id = ${scope.reader}`, ...dateConditions(sql`reading_log.day`, filter)]
  const conditionsOnBook = bookConditions(scope, filter)
  if (conditionsOnBook.length) {
    conditions.push(sql`exists (
      select from user_books where user_books.id = reading_log.user_book_id and ${allOf(...conditionsOnBook)})`)
  }
  return allOf(...conditions)
}

const allOf = (...conditions: SQL[]) => sql.join(conditions, sql` and `)
