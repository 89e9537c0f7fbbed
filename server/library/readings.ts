import { and, eq, inArray, sql } from 'drizzle-orm'
import type { Status } from '@contract/keys'
import type { Day, Id, UserBook } from '@contract/records'
import { now } from '../clock'
import { queryJson, sqlArray, rows, type Db, type JsonText } from '../db'
import { challengePicks, homeBooks, readerSettings, top5Books, userBooks, works } from '../db/schema'
import { ApiError, requireFound } from '../http/errors'
import { publishEvent } from '../live'
import { userBooksWithJoins, userBookRecord } from '../records/bookRecords'
import { updatePreservedFinish } from '../social/reads/finishes'
import type { ReadingChange, Reading } from './readingChanges'

/**
 * A write to a reader's library: all of it or nothing, and one after the other, so that sums over the reading log and
 * badge levels never miss what another device sends at the same moment.
 */
export function libraryTransaction<T>(db: Db, reader: Id, write: (tx: Db) => Promise<T>): Promise<T> {
  return db.transaction(async tx => {
    await lockLibraries(tx, [reader])
    return write(tx)
  })
}

/**
 * For transactions that write to libraries among other things, or to what is between readers. All are held until the
 * end, and always in the same order, so that two writes that concern the same people never wait for ever.
 */
export async function lockLibraries(tx: Db, readers: Id[]) {
  await tx.select({ userId: readerSettings.userId }).from(readerSettings)
    .where(inArray(readerSettings.userId, readers)).orderBy(readerSettings.userId).for('update')
}

/** The reader's own reading; `not_found` for any other. */
export async function requireOwnReading(db: Db, reader: Id, id: Id): Promise<Reading> {
  const [row] = await db.select({ reading: userBooks, workPages: works.pages })
    .from(userBooks).innerJoin(works, eq(works.id, userBooks.workId))
    .where(and(eq(userBooks.id, id), eq(userBooks.userId, reader)))
  const { reading, workPages } = requireFound(row)
  return { ...reading, pageTotal: reading.pageCount ?? workPages }
}

export async function userBook(db: Db, reader: Id, id: Id): Promise<JsonText<UserBook>> {
  return requireFound(await queryJson<UserBook>(db, sql`
    select ${userBookRecord()} from ${userBooksWithJoins(reader)}
    where user_books.id = ${id} and user_books.user_id = ${reader}`))
}

/** Writes what changes of a reading, and carries it to all that follows from it. Answers whether anything changed. */
export async function saveReading(tx: Db, reading: Reading, change: ReadingChange): Promise<boolean> {
  if (!Object.keys(change).length) return false
  await tx.update(userBooks).set({
    ...change,
    ...(change.status && {
      gaveUpAt: change.status === 'dnf' ? now() : null,
      markedReadAt: change.status === 'read' ? now() : null,
    }),
    updatedAt: now(),
  }).where(eq(userBooks.id, reading.id))
  if (change.status && change.status !== 'reading') {
    await tx.delete(homeBooks).where(eq(homeBooks.userBookId, reading.id))
  }
  if (change.finishedOn !== undefined) {
    await removeFromOtherYears(tx, reading.id, change.finishedOn)
    await updatePreservedFinish(tx, reading, change.finishedOn)
  }
  const touchesFellows = change.status ?? change.progressPage ?? change.percent ?? change.pageCount
  if (touchesFellows !== undefined) await notifyFellowReaders(tx, reading.userId, [reading.workId])
  return true
}

/** Takes a reading off the top 5 and the hand-filled places of every year but the one it was finished in. */
async function removeFromOtherYears(tx: Db, id: Id, finishedOn: Day | null) {
  const year = finishedOn ? Number(finishedOn.slice(0, 4)) : 0
  await tx.delete(top5Books).where(sql`top5_books.user_book_id = ${id} and top5_books.year <> ${year}`)
  // A winter card spans two years; its board leaves out by itself what lies outside the winter.
  await tx.delete(challengePicks).where(sql`challenge_picks.user_book_id = ${id} and challenge_picks.challenge_id in (
    select id from challenges where year <> ${year} and (${year} = 0 or season is distinct from 'winter'))`)
}

/** Whoever reads one of these works together with the reader sees the news at once, and so does the reader. */
export async function notifyFellowReaders(tx: Db, reader: Id, workIds: readonly Id[]) {
  const reads = await rows<{ id: Id, members: Id[] }>(tx, sql`
    select group_reads.id, json_agg(members.user_id) as members
    from group_reads
      join read_members own on own.read_id = group_reads.id and own.user_id = ${reader} and own.status = 'joined'
      join read_members members on members.read_id = group_reads.id and members.status <> 'left'
    where work_id = any(${sqlArray(workIds, 'uuid')}) and ended_at is null
    group by group_reads.id`)
  for (const { id, members } of reads) await publishEvent(tx, { kind: 'update', to: members, groupReadId: id })
}

interface Dates {
  startedOn?: Day | null
  finishedOn?: Day | null
}

/** A finish day belongs to a finished book and to no day before its start; no day that is given lies in the future. */
export function requireValidDates(input: Dates, changedReading: Dates & { status?: Status }, today: Day) {
  if (input.finishedOn && changedReading.status !== 'read') throw new ApiError('finished_needs_read', 'finishedOn')
  if (input.finishedOn && input.finishedOn > today) throw new ApiError('finished_in_future', 'finishedOn')
  if (input.startedOn && input.startedOn > today) throw new ApiError('invalid_body', 'startedOn')
  const { startedOn, finishedOn } = changedReading
  if (startedOn && finishedOn && startedOn > finishedOn) throw new ApiError('invalid_dates')
}
