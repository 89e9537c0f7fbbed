import { and, eq, sql } from 'drizzle-orm'
import type { Day, Id, MemberRole } from '@contract/records'
import { awardBadges } from '../../badges/award'
import { now } from '../../clock'
import type { Db } from '../../db'
import { clubMembers, groupReads, readMembers } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { lockLibraries } from '../../library/readings'
import { addBookInTransaction } from '../../library/userBooks'
import { loadSharedReadMemberIds, notifyClub, notifySharedRead } from '../updates'
import { findMember, isReadingOrFinished, requireSharedRead, type SharedRead } from './sharedReads'

type SharedReadRow = typeof groupReads.$inferSelect

/** Locks a shared read until the transaction ends, so that members join and leave one at a time. */
export async function lockSharedRead(tx: Db, readId: Id): Promise<SharedReadRow | undefined> {
  const [sharedRead] = await tx.select().from(groupReads).where(eq(groupReads.id, readId)).for('update')
  return sharedRead
}

/** Adds a reader to a shared read. If their library lacks the book, it is added: as TBR before the start date. */
export async function joinSharedRead(tx: Db, reader: Id, sharedRead: SharedReadRow, today: Day, role: MemberRole = 'member') {
  const waitingReaders = await findReadersWaitingForPartner(tx, sharedRead)
  const readersToAward = [reader, ...waitingReaders]
  await lockLibraries(tx, readersToAward)

  await tx.insert(readMembers).values({ readId: sharedRead.id, userId: reader, role, status: 'joined', joinedAt: now() })
    .onConflictDoUpdate({
      target: [readMembers.readId, readMembers.userId],
      // Members who come back keep the time at which they first joined.
      set: { status: 'joined', joinedAt: sql`coalesce(read_members.joined_at, excluded.joined_at)`, leftAt: null },
    })
  const status = today < sharedRead.startsOn ? 'tbr' : 'reading'
  await addBookInTransaction(tx, reader, { workId: sharedRead.workId, status, localDate: today })
  for (const readerToAward of readersToAward) await awardBadges(tx, readerToAward, { today })
}

/** Finds the reader who may now earn a badge, too: a buddy read only counts once a second reader has joined. */
async function findReadersWaitingForPartner(tx: Db, sharedRead: SharedReadRow): Promise<Id[]> {
  const joinedMembers = await tx.select({ id: readMembers.userId }).from(readMembers)
    .where(and(eq(readMembers.readId, sharedRead.id), eq(readMembers.status, 'joined')))
  const lacksPartner = sharedRead.kind === 'buddy' && joinedMembers.length === 1
  return lacksPartner ? joinedMembers.map(({ id }) => id) : []
}

/** Invites people in the order of the list. Existing members and invited readers are skipped. */
export async function inviteToSharedRead(tx: Db, readId: Id, people: readonly Id[], invitedBy: Id) {
  const invitations = invitationRows(people, invitedBy).map(invitation => ({ readId, ...invitation }))
  if (invitations.length) await tx.insert(readMembers).values(invitations).onConflictDoNothing()
}

/** Returns rows for new invitations. Their times are a millisecond apart, which preserves the order. */
export function invitationRows(people: readonly Id[], invitedBy: Id) {
  return people.map((userId, index) => ({
    userId, invitedBy, status: 'invited' as const, invitedAt: new Date(now().getTime() + index),
  }))
}

/** Accepts an invitation to a shared read. Members of a club can join its current book without an invitation. */
export async function acceptReadInvitation(tx: Db, reader: Id, readId: Id, today: Day) {
  const sharedRead = requireFound(await lockSharedRead(tx, readId))
  const [member] = await tx.select({ status: readMembers.status }).from(readMembers)
    .where(and(eq(readMembers.readId, readId), eq(readMembers.userId, reader))).for('update')
  if (member?.status === 'joined') return
  const hasJoinedClub = sharedRead.clubId !== null && await acceptClubInvitation(tx, reader, sharedRead.clubId)
  const mayJoin = hasJoinedClub || member?.status === 'invited'
  if (sharedRead.endedAt || !mayJoin) throw new ApiError('not_found')
  await joinSharedRead(tx, reader, sharedRead, today)
  await notifySharedRead(tx, readId)
}

/** Accepts the invitation to a club if there is one, and returns whether the reader is a member now. */
export async function acceptClubInvitation(tx: Db, reader: Id, clubId: Id): Promise<boolean> {
  const membership = and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, reader))
  const accepted = await tx.update(clubMembers).set({ status: 'joined', joinedAt: now() })
    .where(and(membership, eq(clubMembers.status, 'invited'))).returning({ clubId: clubMembers.clubId })
  if (accepted.length) await notifyClub(tx, clubId)
  return await tx.$count(clubMembers, membership) > 0
}

/** Leaves a shared read or declines the invitation to it. The book stays in the reader's library, with all progress. */
export async function leaveSharedRead(tx: Db, reader: Id, readId: Id) {
  const lockedRead = await lockSharedRead(tx, readId)
  const previousMemberIds = await loadSharedReadMemberIds(tx, readId)
  if (!lockedRead || !previousMemberIds.includes(reader)) return
  const sharedRead = await requireSharedRead(tx, reader, readId)
  await removeMember(tx, reader, readId, findMember(sharedRead, reader)?.finishedOn ?? null)

  // A club's book stays open to new readers until the next one starts.
  const endsNow = sharedRead.kind === 'buddy' && !sharedRead.ended && !hasOtherReaders(sharedRead, reader)
  if (endsNow) await tx.update(groupReads).set({ endedAt: now() }).where(eq(groupReads.id, readId))
  await notifySharedRead(tx, readId, previousMemberIds)
}

const hasOtherReaders = ({ members }: SharedRead, reader: Id) => members.some(member =>
  member.person.id !== reader && member.status === 'joined' && isReadingOrFinished(member))

/** Deletes an invitation, but keeps the record of a former member, with the date on which they finished the book. */
async function removeMember(tx: Db, reader: Id, readId: Id, finishedOn: Day | null) {
  const membership = and(eq(readMembers.readId, readId), eq(readMembers.userId, reader))
  await tx.delete(readMembers).where(and(membership, eq(readMembers.status, 'invited')))
  await tx.update(readMembers).set({ status: 'left', leftAt: now(), finishedOn }).where(membership)
}
