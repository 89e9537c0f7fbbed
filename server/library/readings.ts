import { and, eq, inArray, sql } from 'drizzle-orm'
import type { Status } from '@contract/keys'
import type { Day, Id, UserBook } from '@contract/records'
import { now } from '../clock'
import { queryJson, sqlArray, rows, type Db, type JsonText } from '../db'
import { homeBooks, readerSettings, userBooks, works } from '../db/schema'
import { ApiError, requireFound } from '../http/errors'
import { publishEvent } from '../live'
import { userBooksWithJoins, userBookRecord } from '../records/bookRecords'
import { updatePreservedFinish } from '../social/reads/finishes'
import type { ReadingChange, Reading } from './readingChanges'

/**
 * Runs a write to a reader's library in a transaction, after any other that is running. Otherwise sums over the reading
 * log and badges could miss what another device writes at the same moment.
 */
export function libraryTransaction<T>(db: Db, reader: Id, write: (tx: Db) => Promise<T>): Promise<T> {
  return db.transaction(async tx => {
    await lockLibraries(tx, [reader])
    return write(tx)
  })
}

/**
 * Locks the libraries of several readers until the transaction ends. The locks are always taken in the same order, so
 * that two transactions never wait for each other.
 */
export async function lockLibraries(tx: Db, readers: Id[]) {
  await tx.select({ userId: readerSettings.userId }).from(readerSettings)
    .where(inArray(readerSettings.userId, readers)).orderBy(readerSettings.userId).for('update')
}

/** Returns a reading of this reader, or throws `not_found`. */
export async function requireOwnReading(db: Db, reader: Id, id: Id): Promise<Reading> {
  const [row] = await db.select({ reading: userBooks, workPages: works.pages })
    .from(userBooks).innerJoin(works, eq(works.id, userBooks.workId))
    .where(and(eq(userBooks.id, id), eq(userBooks.userId, reader)))
  const { reading, workPages } = requireFound(row)
  return { ...reading, pageTotal: reading.pageCount ?? workPages }
}

export async function loadUserBook(db: Db, reader: Id, id: Id): Promise<JsonText<UserBook>> {
  return requireFound(await queryJson<UserBook>(db, sql`
    select ${userBookRecord()} from ${userBooksWithJoins(reader)}
    where user_books.id = ${id} and user_books.user_id = ${reader}`))
}

/** Saves a change of a reading and updates the data that depends on it. Returns whether anything has changed. */
export async function saveReading(tx: Db, reading: Reading, change: ReadingChange): Promise<boolean> {
  if (!Object.keys(change).length) return false
  const { status: newStatus, finishedOn: newFinishDate } = change
  const statusTimes = newStatus && {
    gaveUpAt: newStatus === 'dnf' ? now() : null,
    markedReadAt: newStatus === 'read' ? now() : null,
  }
  await tx.update(userBooks).set({ ...change, ...statusTimes }).where(eq(userBooks.id, reading.id))

  const endsReading = newStatus !== undefined && newStatus !== 'reading'
  if (endsReading) await tx.delete(homeBooks).where(eq(homeBooks.userBookId, reading.id))
  if (newFinishDate !== undefined) await updatePreservedFinish(tx, reading, newFinishDate)
  const affectsSharedReads = columnsInSharedReads.some(column => change[column] !== undefined)
  if (affectsSharedReads) await notifyFellowReaders(tx, reading.userId, [reading.workId])
  return true
}

const columnsInSharedReads = ['status', 'progressPage', 'percent', 'pageCount'] as const

/** Sends a live update to everyone in the reader's current shared reads of these works, the reader included. */
export async function notifyFellowReaders(tx: Db, reader: Id, workIds: readonly Id[]) {
  const joinedReadIds = sql`select read_id from read_members where user_id = ${reader} and status = 'joined'`
  const sharedReads = await rows<{ id: Id, members: Id[] }>(tx, sql`
    select group_reads.id, json_agg(read_members.user_id) as members
    from group_reads join read_members on read_members.read_id = group_reads.id and read_members.status <> 'left'
    where work_id = any(${sqlArray(workIds, 'uuid')}) and ended_at is null and group_reads.id in (${joinedReadIds})
    group by group_reads.id`)
  for (const { id, members } of sharedReads) await publishEvent(tx, { kind: 'update', to: members, groupReadId: id })
}

interface Dates { startedOn?: Day | null, finishedOn?: Day | null }

/** Only a finished book may have a finish date, which can't lie before the start. New dates can't lie in the future. */
export function requireValidDates(input: Dates, changedReading: Dates & { status?: Status }, today: Day) {
  if (input.finishedOn && changedReading.status !== 'read') throw new ApiError('finished_needs_read', 'finishedOn')
  if (input.finishedOn && input.finishedOn > today) throw new ApiError('finished_in_future', 'finishedOn')
  if (input.startedOn && input.startedOn > today) throw new ApiError('invalid_body', 'startedOn')
  const { startedOn, finishedOn } = changedReading
  if (startedOn && finishedOn && startedOn > finishedOn) throw new ApiError('invalid_dates')
}
