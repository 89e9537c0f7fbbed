import { and, eq, sql } from 'drizzle-orm'
import type { Id, StartedBuddyRead } from '@contract/records'
import type { BuddyReadInput, PaceInput } from '@contract/requests/social'
import { requireWork } from '../../books/works'
import { sqlArray, type Db } from '../../db'
import { groupReads, readMembers } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { requireFriends } from '../people/friends'
import { notifyReaders, notifySharedRead } from '../updates'
import { acceptReadInvitation, inviteToSharedRead, joinSharedRead, lockSharedRead } from './joining'
import { findMember, isReadingOrFinished, loadSharedReads, type Member, type SharedRead } from './sharedReads'

type NewRead = Omit<typeof groupReads.$inferInsert, 'id' | 'createdAt'>

export async function insertSharedRead(tx: Db, sharedRead: NewRead, today: string) {
  if (sharedRead.startsOn < today) throw new ApiError('invalid_body', 'startsOn')
  await requireWork(tx, sharedRead.workId)
  const [newRead] = await tx.insert(groupReads).values(sharedRead).returning()
  return requireFound(newRead)
}

/**
 * Starts a buddy read and invites friends to it. If one of them has already started it, the reader joins theirs. If the
 * reader has already started it, that read takes over the new plan.
 */
export function startBuddyRead(db: Db, reader: Id, input: BuddyReadInput): Promise<StartedBuddyRead> {
  const { bookId, friendIds, today, ...plan } = input
  return db.transaction(async tx => {
    // Without this lock, two friends who invite each other at the same moment would each start a read.
    await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo buddy reads'), hashtext(${bookId}))`)
    await requireFriends(tx, reader, friendIds)
    const existingRead = await findExistingRead(tx, reader, input)
    if (existingRead) {
      const startedByFriend = !isOwner(existingRead, reader)
      await acceptReadInvitation(tx, reader, existingRead.id, today)
      if (!startedByFriend) await replacePlan(tx, existingRead.id, plan)
      return { id: existingRead.id, startedByFriend }
    }
    const sharedRead = await insertSharedRead(tx, { kind: 'buddy', workId: bookId, ...plan }, today)
    await joinSharedRead(tx, reader, sharedRead, today, 'owner')
    await inviteToSharedRead(tx, sharedRead.id, friendIds, reader)
    await notifyReaders(tx, [reader, ...friendIds])
    return { id: sharedRead.id, startedByFriend: false }
  })
}

async function replacePlan(tx: Db, readId: Id, plan: Partial<NewRead>) {
  await tx.update(groupReads).set(plan).where(eq(groupReads.id, readId))
  await notifySharedRead(tx, readId)
}

/**
 * Finds a read of the same book with the same members: a running one that a friend has started, or one that the reader
 * has started with the same start date. The request may be a double tap, a retry or a correction.
 */
async function findExistingRead(tx: Db, reader: Id, { bookId, startsOn, friendIds, chapterCount }: BuddyReadInput) {
  const hasSameMembers = sql`
    array(select user_id from read_members where read_id = group_reads.id and status <> 'left' order by user_id)
      = array(select unnest(${sqlArray([reader, ...friendIds], 'uuid')}) order by 1)`
  const isStartedByFriend = sql`group_reads.id not in (
    select read_id from read_members where user_id = ${reader} and role = 'owner')`
  // Another number of chapters would hide messages about chapters or turn them into spoilers. Start another read then.
  const canKeepMessages = sql`(group_reads.chapter_count = ${chapterCount} or not exists (
    select from messages where read_id = group_reads.id and topic > 0))`
  const sharedReads = await loadSharedReads(tx, reader, sql`
    group_reads.kind = 'buddy' and group_reads.work_id = ${bookId} and group_reads.ended_at is null and ${hasSameMembers}
    and (${isStartedByFriend} or ${canKeepMessages})`)
  const matches = sharedReads.filter(sharedRead =>
    isOwner(sharedRead, reader) ? sharedRead.startsOn === startsOn : isRunningForAll(sharedRead))
  return matches.find(match => match.chapterCount === chapterCount) ?? matches[0]
}

const isOwner = (sharedRead: SharedRead, reader: Id) => findMember(sharedRead, reader)?.role === 'owner'

/** Whether nobody has left or given up, and somebody has yet to finish. Otherwise, friends may start the book again. */
function isRunningForAll({ members }: SharedRead): boolean {
  const isInvitedOrReading = (member: Member) =>
    member.status === 'invited' || (member.status === 'joined' && isReadingOrFinished(member))
  return members.every(isInvitedOrReading) && members.some(({ finished }) => !finished)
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
