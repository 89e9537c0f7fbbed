import { sql, type SQL } from 'drizzle-orm'
import type { Format, MainGenre } from '@contract/keys'
import type { BookBrief, Day, Id } from '@contract/records'
import { firstRow, queryJsonList, sqlArray, type Db } from '../db'
import { userBooks } from '../db/schema'
import { bookBrief, bookFormat, userBooksWithJoins, daysTaken, isShareable, mainGenre } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { visibleRating } from '../visibility'
import { finishedConditions, tbrConditions, type FigureFilter, type FigureScope } from './filter'

/** The fields of a reading that figures are calculated from. */
export interface FinishedBook {
  id: Id
  finishedOn: Day | null
  days: number | null
  /** 0 if unknown. */
  pages: number
  rating: number | null
  format: Format
  genre: MainGenre
  /** The first author. */
  author: string | null
  /** Whether others may see the book. */
  shareable: boolean
}

/** The finished books that match a filter, latest finish first, undated ones last. */
export function loadFinishedBooks(db: Db, scope: FigureScope, filter: FigureFilter = {}): Promise<FinishedBook[]> {
  return loadBooks(db, scope, finishedConditions(scope, filter))
}

/** The books put on a reader's TBR that match a filter. */
export function loadTbrBooks(db: Db, reader: Id, filter: FigureFilter): Promise<FinishedBook[]> {
  return loadBooks(db, { reader }, tbrConditions({ reader }, filter))
}

const finishedBookRecord = ({ viewer }: FigureScope) => jsonObject<FinishedBook>({
  id: userBooks.id,
  finishedOn: userBooks.finishedOn,
  days: daysTaken,
  pages: sql`coalesce(user_books.total_pages, 0)`,
  rating: viewer ? visibleRating(viewer) : userBooks.rating,
  format: bookFormat,
  genre: mainGenre,
  author: sql`works.author_refs -> 0 ->> 'name'`,
  shareable: isShareable,
})

/** Thousands of books load four times faster as JSON than as rows. */
async function loadBooks(db: Db, scope: FigureScope, condition: SQL): Promise<FinishedBook[]> {
  const books = await queryJsonList<FinishedBook>(db, sql`
    select ${finishedBookRecord(scope)} as record from user_books join works on works.id = user_books.work_id
    where ${condition}
    order by user_books.finished_on desc nulls last, user_books.id`)
  return books.parse()
}

export async function countFinished(db: Db, scope: FigureScope, filter: FigureFilter = {}): Promise<number> {
  const result = await firstRow<{ books: number }>(db, sql`
    select count(*)::int as books from user_books where ${finishedConditions(scope, filter)}`)
  return result?.books ?? 0
}

/** Short records of readings, in the order of the ids. */
export async function loadBookBriefs(db: Db, viewer: Id, ids: readonly Id[]): Promise<BookBrief[]> {
  if (!ids.length) return []
  const records = await queryJsonList<BookBrief>(db, sql`
    select ${bookBrief} as record from ${userBooksWithJoins(viewer)}
    where user_books.id = any(${sqlArray(ids, 'uuid')}) order by array_position(${sqlArray(ids, 'uuid')}, user_books.id)`)
  return records.parse()
}

export async function loadBookBrief(db: Db, viewer: Id, book: { id: Id } | null): Promise<BookBrief | null> {
  return book && ((await loadBookBriefs(db, viewer, [book.id]))[0] ?? null)
}
