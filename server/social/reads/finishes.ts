import { and, eq, sql } from 'drizzle-orm'
import type { Day, Id } from '@contract/records'
import type { Db } from '../../db'
import { readMembers } from '../../db/schema'
import { isFinishedByAll, findMember, loadSharedReads, type Member, type SharedRead } from './sharedReads'

interface Finish { userId: Id, workId: Id, finishedOn: Day | null }

/**
 * Updates a finish date in the shared reads that have preserved it, after the reader has changed it in the library. If
 * the reader has removed it, the next finish date that they enter replaces it.
 */
export async function updatePreservedFinish(tx: Db, { userId, workId, finishedOn }: Finish, newDay: Day | null) {
  const isSameFinish = finishedOn ? sql`finished_on = ${finishedOn}` : sql`finish_taken_back`
  await tx.update(readMembers).set({ finishedOn: newDay, finishTakenBack: newDay === null }).where(sql`
    user_id = ${userId} and ${isSameFinish} and read_id in (select id from group_reads where work_id = ${workId})`)
}

/** Preserves the finish date in shared reads before its reading is deleted from the library. */
export async function preserveFinishOfReading(tx: Db, { id, userId, workId }: { id: Id, userId: Id, workId: Id }) {
  await preserveFinishes(tx, userId, workId, (_, member) => member.reading?.id === id)
}

/** Preserves the finish date in shared reads that are over. In others, `findCountedReading` chooses the reading. */
export async function preserveFinishesBeforeReread(tx: Db, reader: Id, workId: Id) {
  await preserveFinishes(tx, reader, workId, sharedRead => sharedRead.ended || isFinishedByAll(sharedRead))
}

async function preserveFinishes(
  tx: Db, reader: Id, workId: Id, mustPreserve: (sharedRead: SharedRead, member: Member) => boolean,
) {
  const hasNoPreservedFinish = sql`group_reads.id in (
    select read_id from read_members where user_id = ${reader} and status = 'joined' and finished_on is null)`
  const sharedReads = await loadSharedReads(
    tx, reader, sql`group_reads.work_id = ${workId} and ${hasNoPreservedFinish}`)
  for (const sharedRead of sharedReads) {
    const member = findMember(sharedRead, reader)
    if (!member?.finishedOn || !mustPreserve(sharedRead, member)) continue
    await tx.update(readMembers).set({ finishedOn: member.finishedOn })
      .where(and(eq(readMembers.readId, sharedRead.id), eq(readMembers.userId, reader)))
  }
}
