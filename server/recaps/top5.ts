import { and, eq, sql } from 'drizzle-orm'
import type { BookBrief, Id, Top5List } from '@contract/records'
import { queryJsonList, type Db } from '../db'
import { top5Books, top5Years, userBooks } from '../db/schema'
import { loadBookBriefs, limitToYear, finishedConditions } from '../figures'
import { ApiError } from '../http/errors'
import { libraryTransaction, requireOwnReading } from '../library/readings'
import { bookBrief, userBooksWithJoins } from '../records/bookRecords'

export async function loadTop5(db: Db, reader: Id, year: number): Promise<Top5List> {
  const wasFinishedInYear = finishedConditions({ reader }, limitToYear({}, year))
  const candidates = await queryJsonList<BookBrief>(db, sql`
    select ${bookBrief} as record from ${userBooksWithJoins(reader)} where ${wasFinishedInYear}
    order by user_books.rating desc nulls last, user_books.finished_on desc, user_books.id`)
  const [savedList] = await db.select({ year: top5Years.year }).from(top5Years)
    .where(and(eq(top5Years.userId, reader), eq(top5Years.year, year)))
  return {
    books: await loadChosenTop5Books(db, reader, year),
    candidates: candidates.parse(),
    saved: savedList !== undefined,
  }
}

/** The chosen books of a year, in the reader's order. A reopened book is hidden until it is finished again. */
export async function loadChosenTop5Books(db: Db, reader: Id, year: number): Promise<BookBrief[]> {
  const chosenBooks = await db.select({ id: userBooks.id })
    .from(top5Books).innerJoin(userBooks, eq(userBooks.id, top5Books.userBookId))
    .where(and(eq(top5Books.userId, reader), eq(top5Books.year, year), eq(userBooks.status, 'read')))
    .orderBy(top5Books.place)
  return loadBookBriefs(db, reader, chosenBooks.map(book => book.id))
}

export function saveTop5(db: Db, reader: Id, year: number, ids: Id[]): Promise<Top5List> {
  return libraryTransaction(db, reader, async tx => {
    for (const id of ids) {
      const { status, finishedOn } = await requireOwnReading(tx, reader, id)
      if (status !== 'read') throw new ApiError('book_not_finished')
      if (Number(finishedOn?.slice(0, 4)) !== year) throw new ApiError('book_not_in_year')
    }
    await tx.insert(top5Years).values({ userId: reader, year }).onConflictDoNothing()
    await tx.delete(top5Books).where(and(eq(top5Books.userId, reader), eq(top5Books.year, year)))
    if (ids.length) {
      await tx.insert(top5Books).values(ids.map((userBookId, place) => ({ userId: reader, year, place, userBookId })))
    }
    return loadTop5(tx, reader, year)
  })
}
