/*
 * Loads and saves a reader's favourite books of a year. `top5Years` records that a list was saved,
 * and `top5Books` holds its books by place. One condition, finished in that year, decides which
 * readings are candidates, which chosen books are visible and, when negated, which are hidden.
 * Saving replaces the stored rows in one transaction and returns what loading then gives.
 */
import { and, eq, sql, type SQL } from 'drizzle-orm'
import type { BookBrief, Id, Top5List } from '@contract/records'
import { queryJsonList, type Db } from '../db'
import { top5Books, top5Years, userBooks } from '../db/schema'
import { loadBookBriefs, limitToYear, finishedConditions } from '../figures'
import { ApiError } from '../http/errors'
import { libraryTransaction, requireOwnReading } from '../library/readings'
import { bookBrief, userBooksWithJoins } from '../records/bookRecords'

/** More books may be stored, since a hidden book can return after others have filled the list. */
export const maxTop5Books = 5

const wasFinishedInYear = (reader: Id, year: number) => finishedConditions({ reader }, limitToYear({}, year))

export async function loadTop5(db: Db, reader: Id, year: number): Promise<Top5List> {
  const candidates = await queryJsonList<BookBrief>(db, sql`
    select ${bookBrief} as record from ${userBooksWithJoins(reader)} where ${wasFinishedInYear(reader, year)}
    order by user_books.rating desc nulls last, user_books.finished_on desc, user_books.id`)
  // An empty list is saved as a row in `top5Years` without any books, so `saved` tells it apart
  // from a year that was never saved.
  const [savedList] = await db.select({ year: top5Years.year }).from(top5Years)
    .where(and(eq(top5Years.userId, reader), eq(top5Years.year, year)))
  return {
    books: await loadChosenTop5Books(db, reader, year),
    candidates: candidates.parse(),
    saved: savedList !== undefined,
  }
}

/** The chosen books of a year, in the reader's order. A book is hidden while it isn't finished in that year. */
export async function loadChosenTop5Books(db: Db, reader: Id, year: number): Promise<BookBrief[]> {
  // The limit comes after the filter, so a hidden book takes no place. With five visible books and
  // one hidden book stored, all five are shown. If the hidden one returns, six match and the last
  // is cut.
  const chosenIds = await loadChosenIds(db, reader, year, wasFinishedInYear(reader, year))
  return loadBookBriefs(db, reader, chosenIds.slice(0, maxTop5Books))
}

async function loadChosenIds(db: Db, reader: Id, year: number, condition: SQL): Promise<Id[]> {
  const chosenBooks = await db.select({ id: userBooks.id })
    .from(top5Books).innerJoin(userBooks, eq(userBooks.id, top5Books.userBookId))
    .where(and(eq(top5Books.userId, reader), eq(top5Books.year, year), condition))
    .orderBy(top5Books.place)
  return chosenBooks.map(book => book.id)
}

export function saveTop5(db: Db, reader: Id, year: number, ids: Id[]): Promise<Top5List> {
  return libraryTransaction(db, reader, async tx => {
    // All ids are checked before the first write. A reading without a finish date gives NaN, which
    // equals no year, so it is rejected too.
    for (const id of ids) {
      const { status, finishedOn } = await requireOwnReading(tx, reader, id)
      if (status !== 'read') throw new ApiError('book_not_finished')
      if (Number(finishedOn?.slice(0, 4)) !== year) throw new ApiError('book_not_in_year')
    }
    await tx.insert(top5Years).values({ userId: reader, year }).onConflictDoNothing()
    // The reader can't see hidden books, so they stay. They follow the others and return if there is room.
    const hiddenIds = await loadChosenIds(tx, reader, year, sql`(${wasFinishedInYear(reader, year)}) is not true`)
    // Places run on through both lists: two chosen books and one hidden book get 0, 1 and 2.
    const places = [...ids, ...hiddenIds].map((userBookId, place) => ({ userId: reader, year, place, userBookId }))
    // The hidden ids must be read before this delete, or they would be lost. The insert is skipped
    // for an empty list, since Drizzle throws on `values([])`.
    await tx.delete(top5Books).where(and(eq(top5Books.userId, reader), eq(top5Books.year, year)))
    if (places.length) await tx.insert(top5Books).values(places)
    // Loads through `tx`, because `db` wouldn't see the uncommitted rows.
    return loadTop5(tx, reader, year)
  })
}
