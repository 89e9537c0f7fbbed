import { and, desc, eq, sql } from 'drizzle-orm'
import type { Format, Status } from '@contract/keys'
import type { ChangedUserBook, Day, Id, UserBook } from '@contract/records'
import type { BookChange } from '@contract/requests/library'
import { localeOf } from '../account/locale'
import { awardBadges, type BadgeTrigger } from '../badges/award'
import { todayIn, now } from '../clock'
import { queryJsonList, type Db, type JsonText } from '../db'
import { userBooks, works } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { titleIn, userBooksWithJoins, userBookRecord } from '../records/bookRecords'
import { preserveFinishesBeforeReread, preserveFinishOfReading } from '../social/reads/finishes'
import { notifyFriends } from '../social/updates'
import { statusChange, pageCountChange, blankReading, type ReadingChange, type Reading } from './readingChanges'
import { requireValidDates, libraryTransaction, requireOwnReading, saveReading, notifyFellowReaders, loadUserBook } from './readings'

/** Latest use first, but the newest reading of a work before its others. userBooksWithJoins() names it `mine`. */
const byLastUse = sql`least(
    greatest(user_books.last_read_at, user_books.updated_at), greatest(mine.last_read_at, mine.updated_at)) desc,
  user_books.reread_index desc, user_books.id`

export function loadUserBooks(db: Db, reader: Id, status?: Status): Promise<JsonText<UserBook[]>> {
  return queryJsonList<UserBook>(db, sql`
    select ${userBookRecord()} as record from ${userBooksWithJoins(reader)}
    where user_books.user_id = ${reader} ${status ? sql`and user_books.status = ${status}` : sql``}
    order by ${byLastUse}`)
}

export interface NewBook {
  /** An id from the device, so that a retry doesn't fail because the book is already there. */
  id?: Id
  workId: Id
  status: Status
  localDate: Day
  format?: Format | null
  startedOn?: Day | null
  finishedOn?: Day | null
  /** The page count of the reader's copy, if it is known to differ from the work's. */
  pageCount?: number | null
  scanned?: boolean
  /** The title that the reader knows, if it may differ from the one that Ruvo shows. */
  title?: string | null
}

/**
 * Adds a work to a reader's library and returns the id of the reading, or null if the work was already there. Every
 * book except imported ones is added here. The caller must have locked the library.
 */
export async function addBookInTransaction(tx: Db, reader: Id, book: NewBook): Promise<Id | null> {
  const [work] = await tx.select({ pages: works.pages }).from(works).where(eq(works.id, book.workId))
  const pageCount = book.pageCount ?? requireFound(work).pages
  const existingReadings = await tx.select({ id: userBooks.id }).from(userBooks)
    .where(and(eq(userBooks.userId, reader), eq(userBooks.workId, book.workId)))
  if (existingReadings.length) {
    const addedByFirstAttempt = existingReadings.find(({ id }) => id === book.id)
    return addedByFirstAttempt?.id ?? null
  }

  const id = await insertFirstReading(tx, reader, { ...book, pageCount })
  await notifyFellowReaders(tx, reader, [book.workId])
  // Books that are still to be read, or being read, earn a badge only if they were scanned.
  const mayEarnBadge = book.scanned || book.status === 'read' || book.status === 'dnf'
  if (mayEarnBadge) {
    await awardBadges(tx, reader, { today: book.localDate, finishedOn: book.finishedOn, changed: ['books'], userBookId: id })
  }
  return id
}

async function insertFirstReading(tx: Db, reader: Id, book: NewBook & { pageCount: number | null }): Promise<Id> {
  const { id, workId, title, status, format, startedOn, finishedOn, pageCount, localDate, scanned = false } = book
  const readingBefore = { ...blankReading, startedOn: startedOn ?? null, pageTotal: pageCount }
  const statusColumns = statusChange(readingBefore, status, localDate)
  const [added] = await tx.insert(userBooks).values({
    ...statusColumns,
    startedOn: startedOn ?? statusColumns.startedOn,
    finishedOn: finishedOn ?? statusColumns.finishedOn,
    id, userId: reader, workId, title: title ?? translatedTitle(reader, workId), status, format, pageCount, scanned,
    rating: status === 'read' ? quickRating(reader, workId) : null,
    addedOn: localDate,
  }).onConflictDoNothing().returning({ id: userBooks.id })
  return requireFound(added).id
}

const translatedTitle = (reader: Id, workId: Id) => sql`(
  select ${titleIn(localeOf(reader))} from works where id = ${workId})`

/** The rating that the reader gave the work before adding it to the library. */
const quickRating = (reader: Id, workId: Id) => sql`(
  select rating from quick_ratings where user_id = ${reader} and work_id = ${workId})`

export function addToLibrary(db: Db, reader: Id, book: NewBook): Promise<JsonText<UserBook>> {
  return libraryTransaction(db, reader, async tx => {
    requireValidDates(book, book, book.localDate)
    const id = await addBookInTransaction(tx, reader, book)
    if (!id) throw new ApiError('already_in_library')
    return loadUserBook(tx, reader, id)
  })
}

export function changeBook(db: Db, reader: Id, id: Id, input: BookChange): Promise<ChangedUserBook> {
  const today = input.localDate
  return libraryTransaction(db, reader, async tx => {
    const reading = await requireOwnReading(tx, reader, id)
    const change = readingChangeFor(reading, input)
    requireValidDates(input, { ...reading, ...change }, today)
    await saveReading(tx, reading, change)

    const mayEarnBadges = Object.keys(change).some(column => column !== 'rating')
    const trigger: BadgeTrigger = { today, finishedOn: change.finishedOn, changed: ['books'], userBookId: id }
    const newBadges = mayEarnBadges ? await awardBadges(tx, reader, trigger) : []
    return { ...(await loadUserBook(tx, reader, id)).parse(), newBadges }
  })
}

function readingChangeFor(reading: Reading, input: BookChange): ReadingChange {
  const { localDate, status, pageCount, ...otherColumns } = input
  const change = { ...(status && statusChange(reading, status, localDate)), ...otherColumns }
  if (pageCount === undefined) return change
  return { ...change, ...pageCountChange({ ...reading, ...change }, pageCount) }
}

export function removeBook(db: Db, reader: Id, id: Id): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    const reading = await requireOwnReading(tx, reader, id)
    await preserveFinishOfReading(tx, reading)
    await keepOnShelves(tx, reading)
    // This also deletes the reading's log, review, shelf places and challenge picks. Earned stamps and badges stay.
    await tx.delete(userBooks).where(eq(userBooks.id, id))
    await notifyFellowReaders(tx, reader, [reading.workId])
  })
}

/** Puts the newest remaining reading of the work on the same custom shelves, so that a private shelf still hides it. */
async function keepOnShelves(tx: Db, { id, userId, workId }: Reading) {
  const newestRemainingReading = sql`
    select id from user_books where user_id = ${userId} and work_id = ${workId} and id <> ${id}
    order by reread_index desc limit 1`
  await tx.execute(sql`
    insert into shelf_books (shelf_id, user_book_id, place)
    select shelf_books.shelf_id, remaining_reading.id, shelf_books.place
    from shelf_books cross join (${newestRemainingReading}) remaining_reading
    where shelf_books.user_book_id = ${id}
    on conflict do nothing`)
}

/** Sets whether the work is private, for every reading of it. */
export function setPrivate(db: Db, reader: Id, id: Id, isPrivate: boolean): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    const { workId } = await requireOwnReading(tx, reader, id)
    await tx.update(userBooks)
      .set({ private: isPrivate, privateAt: isPrivate ? now() : null })
      .where(and(eq(userBooks.userId, reader), eq(userBooks.workId, workId), eq(userBooks.private, !isPrivate)))
    await notifyFriends(tx, reader)
  })
}

/** Starts a reread of the work, or returns its newest reading if that isn't finished or given up yet. */
export function reread(db: Db, reader: Reader, id: Id): Promise<JsonText<UserBook>> {
  return libraryTransaction(db, reader.id, async tx => {
    const { workId } = await requireOwnReading(tx, reader.id, id)
    const [newestReading] = await tx.select().from(userBooks)
      .where(and(eq(userBooks.userId, reader.id), eq(userBooks.workId, workId)))
      .orderBy(desc(userBooks.rereadIndex)).limit(1)
    const latest = requireFound(newestReading)
    const isOver = latest.status === 'read' || latest.status === 'dnf'
    if (!isOver) return loadUserBook(tx, reader.id, latest.id)

    await preserveFinishesBeforeReread(tx, reader.id, workId)
    const today = todayIn(reader.timeZone)
    const { format, pageCount, coverColor, private: isPrivate, privateAt } = latest
    const [addedReading] = await tx.insert(userBooks).values({
      userId: reader.id, workId, status: 'reading', startedOn: today, addedOn: today,
      rereadIndex: latest.rereadIndex + 1, format, pageCount, coverColor, private: isPrivate, privateAt,
    }).returning({ id: userBooks.id })
    await notifyFellowReaders(tx, reader.id, [workId])
    return loadUserBook(tx, reader.id, requireFound(addedReading).id)
  })
}
