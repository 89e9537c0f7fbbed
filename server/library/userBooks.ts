import { and, desc, eq, sql } from 'drizzle-orm'
import type { Format, Status } from '@contract/keys'
import type { ChangedUserBook, Day, Id, UserBook } from '@contract/records'
import type { BookChange } from '@contract/requests/library'
import { awardBadges, type Cause } from '../badges/award'
import { dayIn, now } from '../clock'
import { jsonList, type Db, type JsonText } from '../db'
import { userBooks, works } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, found } from '../http/errors'
import { booksSeenBy, userBookRecord } from '../records/bookRecords'
import { keepFinishesSoFar, keepFinishOf } from '../social/reads/finishes'
import { tellFriends } from '../social/updates'
import { move, recount, unmoved, type Change, type Reading } from './moves'
import { checkDates, libraryTransaction, ownReading, saveReading, tellFellowReaders, userBook } from './readings'

/** Last used first, but no older reading of a work before its newest (`mine`). */
const lastUsedFirst = sql`least(
    greatest(user_books.last_read_at, user_books.updated_at), greatest(mine.last_read_at, mine.updated_at)) desc,
  user_books.reread_index desc, user_books.id`

export function userBookList(db: Db, reader: Id, status?: Status): Promise<JsonText<UserBook[]>> {
  return jsonList<UserBook>(db, sql`
    select ${userBookRecord()} as record from ${booksSeenBy(reader)}
    where user_books.user_id = ${reader} ${status ? sql`and user_books.status = ${status}` : sql``}
    order by ${lastUsedFirst}`)
}

export interface NewBook {
  /** A book that is added again under the same id is still one. */
  id?: Id
  workId: Id
  status: Status
  localDate: Day
  format?: Format | null
  startedOn?: Day | null
  finishedOn?: Day | null
  /** Only where the reader's copy is known to differ from the work. */
  pageCount?: number | null
  scanned?: boolean
  /** Under which the reader knows it, when that may differ from how Ruvo shows the work. */
  title?: string | null
}

/**
 * Puts a work into a reader's library and answers the reading, or null when the work stands there already. The way in
 * for every single book: by hand, from a scanner, or with a shared read. The caller holds the library.
 */
export async function addBook(tx: Db, reader: Id, book: NewBook): Promise<Id | null> {
  const [work] = await tx.select({ pages: works.pages }).from(works).where(eq(works.id, book.workId))
  const pages = book.pageCount ?? found(work).pages
  const present = await tx.select({ id: userBooks.id }).from(userBooks)
    .where(and(eq(userBooks.userId, reader), eq(userBooks.workId, book.workId)))
  if (present.length) return present.find(({ id }) => id === book.id)?.id ?? null

  const moved = move({ ...unmoved, startedOn: book.startedOn ?? null, pageTotal: pages }, book.status, book.localDate)
  const [added] = await tx.insert(userBooks).values({
    id: book.id,
    startedOn: book.startedOn,
    ...moved,
    ...(book.finishedOn && { finishedOn: book.finishedOn }),
    userId: reader,
    workId: book.workId,
    title: book.title,
    status: book.status,
    format: book.format,
    rating: book.status === 'read' ? ratedBefore(reader, book.workId) : null,
    pageCount: pages,
    addedOn: book.localDate,
    scanned: book.scanned ?? false,
  }).onConflictDoNothing().returning({ id: userBooks.id })
  const { id } = found(added)
  await tellFellowReaders(tx, reader, [book.workId])
  // No badge asks for books that wait to be read or are being read.
  if (book.scanned || book.status === 'read' || book.status === 'dnf') {
    await awardBadges(tx, reader, { today: book.localDate, finishedOn: book.finishedOn, changed: ['books'], userBookId: id })
  }
  return id
}

/** The stars that the reader gave the book in passing, before it stood on a shelf. */
const ratedBefore = (reader: Id, workId: Id) => sql`(
  select rating from quick_ratings where user_id = ${reader} and work_id = ${workId})`

export function addToLibrary(db: Db, reader: Id, book: NewBook): Promise<JsonText<UserBook>> {
  return libraryTransaction(db, reader, async tx => {
    checkDates(book, book, book.localDate)
    const id = await addBook(tx, reader, book)
    if (!id) throw new ApiError('already_in_library')
    return userBook(tx, reader, id)
  })
}

export function changeBook(db: Db, reader: Id, id: Id, input: BookChange): Promise<ChangedUserBook> {
  return libraryTransaction(db, reader, async tx => {
    const reading = await ownReading(tx, reader, id)
    const { localDate, status, pageCount, ...fields } = input
    const change: Change = {
      ...(status && move(reading, status, localDate)),
      ...fields,
    }
    if (pageCount !== undefined) Object.assign(change, recount({ ...reading, ...change }, pageCount))
    checkDates(fields, { ...reading, ...change }, localDate)

    await saveReading(tx, reading, change)
    // No badge asks for ratings.
    const counts = Object.keys(change).some(key => key !== 'rating')
    const cause: Cause = { today: localDate, finishedOn: change.finishedOn, changed: ['books'], userBookId: id }
    const newBadges = counts ? await awardBadges(tx, reader, cause) : []
    return { ...(await userBook(tx, reader, id)).parse(), newBadges }
  })
}

export function removeBook(db: Db, reader: Id, id: Id): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    const reading = await ownReading(tx, reader, id)
    await keepFinishOf(tx, reading)
    await passOnShelves(tx, reading)
    // Log, review, places on shelves and boards go with it; earned stamps and badges hang on the reader and stay.
    await tx.delete(userBooks).where(eq(userBooks.id, id))
    await tellFellowReaders(tx, reader, [reading.workId])
  })
}

/** Own shelves hold a work as long as any reading of it is left: a private one goes on hiding it. */
async function passOnShelves(tx: Db, { id, userId, workId }: Reading) {
  await tx.execute(sql`
    insert into shelf_books (shelf_id, user_book_id, place)
    select shelf_id, left_over.id, place from shelf_books cross join (
      select id from user_books where user_id = ${userId} and work_id = ${workId} and id <> ${id}
      order by reread_index desc limit 1) left_over
    where user_book_id = ${id}
    on conflict do nothing`)
}

/** The mark holds for every reading of the work. */
export function markPrivate(db: Db, reader: Id, id: Id, isPrivate: boolean): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    const { workId } = await ownReading(tx, reader, id)
    await tx.update(userBooks)
      .set({ private: isPrivate, privateAt: isPrivate ? now() : null, updatedAt: now() })
      .where(and(eq(userBooks.userId, reader), eq(userBooks.workId, workId), eq(userBooks.private, !isPrivate)))
    await tellFriends(tx, reader)
  })
}

/** Begins the work once more, unless a reading of it is still open: then that one is the answer. */
export function reread(db: Db, reader: Reader, id: Id): Promise<JsonText<UserBook>> {
  return libraryTransaction(db, reader.id, async tx => {
    const { workId } = await ownReading(tx, reader.id, id)
    const [newest] = await tx.select().from(userBooks)
      .where(and(eq(userBooks.userId, reader.id), eq(userBooks.workId, workId)))
      .orderBy(desc(userBooks.rereadIndex)).limit(1)
    const { status, rereadIndex, format, pageCount, coverColor, private: isPrivate, privateAt } = found(newest)
    if (status !== 'read' && status !== 'dnf') return userBook(tx, reader.id, found(newest).id)

    await keepFinishesSoFar(tx, reader.id, workId)
    const today = dayIn(reader.timeZone)
    const [added] = await tx.insert(userBooks).values({
      userId: reader.id, workId, status: 'reading', startedOn: today, addedOn: today, rereadIndex: rereadIndex + 1,
      format, pageCount, coverColor, private: isPrivate, privateAt,
    }).returning({ id: userBooks.id })
    await tellFellowReaders(tx, reader.id, [workId])
    return userBook(tx, reader.id, found(added).id)
  })
}
