import { and, eq, sql } from 'drizzle-orm'
import type { BookBrief, Id, Top5List } from '@contract/records'
import { jsonList, type Db } from '../db'
import { top5Books, top5Years } from '../db/schema'
import { briefs, duringYear, finished } from '../figures'
import { ApiError } from '../http/errors'
import { libraryTransaction, ownReading } from '../library/readings'
import { bookBrief, booksSeenBy } from '../records/bookRecords'

export async function top5(db: Db, reader: Id, year: number): Promise<Top5List> {
  const candidates = await jsonList<BookBrief>(db, sql`
    select ${bookBrief} as record from ${booksSeenBy(reader)} where ${finished({ reader }, duringYear({}, year))}
    order by user_books.rating desc nulls last, user_books.finished_on desc, user_books.id`)
  const [saved] = await db.select({ year: top5Years.year }).from(top5Years)
    .where(and(eq(top5Years.userId, reader), eq(top5Years.year, year)))
  return {
    books: await top5Of(db, reader, year),
    candidates: candidates.parse(),
    saved: saved !== undefined,
  }
}

/** The chosen books of a year, place 1 first. One that leaves the year or the library leaves the list. */
export async function top5Of(db: Db, reader: Id, year: number): Promise<BookBrief[]> {
  const places = await db.select({ id: top5Books.userBookId }).from(top5Books)
    .where(and(eq(top5Books.userId, reader), eq(top5Books.year, year))).orderBy(top5Books.place)
  return briefs(db, reader, places.map(place => place.id))
}

export function saveTop5(db: Db, reader: Id, year: number, ids: Id[]): Promise<Top5List> {
  return libraryTransaction(db, reader, async tx => {
    for (const id of ids) {
      const { status, finishedOn } = await ownReading(tx, reader, id)
      if (status !== 'read') throw new ApiError('book_not_finished')
      if (Number(finishedOn?.slice(0, 4)) !== year) throw new ApiError('book_not_in_year')
    }
    await tx.insert(top5Years).values({ userId: reader, year }).onConflictDoNothing()
    await tx.delete(top5Books).where(and(eq(top5Books.userId, reader), eq(top5Books.year, year)))
    if (ids.length) {
      await tx.insert(top5Books).values(ids.map((userBookId, place) => ({ userId: reader, year, place, userBookId })))
    }
    return top5(tx, reader, year)
  })
}
