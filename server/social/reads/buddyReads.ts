import { and, eq, sql } from 'drizzle-orm'
import type { Created } from '@contract/errors'
import type { Id } from '@contract/records'
import type { BuddyReadInput, PaceInput } from '@contract/requests/social'
import { requireWork } from '../../books/works'
import { firstRow, sqlArray, type Db } from '../../db'
import { groupReads, readMembers } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { lockLibraries } from '../../library/readings'
import { requireFriends } from '../people/friends'
import { notifyReaders, notifySharedRead } from '../updates'
import { inviteToSharedRead, joinSharedRead, lockSharedRead } from './joining'

type NewRead = Omit<typeof groupReads.$inferInsert, 'id' | 'createdAt'>

export async function insertSharedRead(tx: Db, sharedRead: NewRead, today: string) {
  if (sharedRead.startsOn < today) throw new ApiError('invalid_body', 'startsOn')
  await requireWork(tx, sharedRead.workId)
  const [newRead] = await tx.insert(groupReads).values(sharedRead).returning()
  return requireFound(newRead)
}

export function startBuddyRead(db: Db, reader: Id, input: BuddyReadInput): Promise<Created> {
  const { bookId, friendIds, today, ...plan } = input
  return db.transaction(async tx => {
    await lockLibraries(tx, [reader])
    await requireFriends(tx, reader, friendIds)
    const existingRead = await findExistingRead(tx, reader, input)
    if (existingRead) return existingRead
    const sharedRead = await insertSharedRead(tx, { kind: 'buddy', workId: bookId, ...plan }, today)
    await joinSharedRead(tx, reader, sharedRead, today, 'owner')
    await inviteToSharedRead(tx, sharedRead.id, friendIds, reader)
    await notifyReaders(tx, [reader, ...friendIds])
    return { id: sharedRead.id }
  })
}

/** Finds the read that an earlier, identical request started, after a double tap or a lost response. */
function findExistingRead(tx: Db, reader: Id, { bookId, startsOn, friendIds }: BuddyReadInput) {
  const hasSameMembers = sql`
    array(select user_id from read_members where read_id = group_reads.id and status <> 'left' order by user_id)
      = array(select unnest(${sqlArray([reader, ...friendIds], 'uuid')}) order by 1)`
  const isOwnRead = sql`
    exists (select from read_members where read_id = group_reads.id and user_id = ${reader} and role = 'owner')`
  return firstRow<Created>(tx, sql`
    select id from group_reads
    where kind = 'buddy' and work_id = ${bookId} and starts_on = ${startsOn} and ended_at is null
      and ${hasSameMembers} and ${isOwnRead}
    limit 1`)
}

/** Any member can change the pace for all. In a club, only the number of chapters per week can change. */
export function changePace(db: Db, reader: Id, readId: Id, input: PaceInput): Promise<void> {
  return db.transaction(async tx => {
    const sharedRead = requireFound(await lockSharedRead(tx, readId))
    const hasJoined = await tx.$count(readMembers, and(
      eq(readMembers.readId, readId), eq(readMembers.userId, reader), eq(readMembers.status, 'joined'))) > 0
    if (!hasJoined) throw new ApiError('not_found')
    const newPace = sharedRead.kind === 'club' ? { chaptersPerWeek: input.chaptersPerWeek } : input
    await tx.update(groupReads).set(newPace).where(eq(groupReads.id, readId))
    await notifySharedRead(tx, readId)
  })
}
