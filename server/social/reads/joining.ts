import { and, eq, sql } from 'drizzle-orm'
import type { Day, Id, MemberRole } from '@contract/records'
import { awardBadges } from '../../badges/award'
import { now } from '../../clock'
import type { Db } from '../../db'
import { clubMembers, groupReads, readMembers } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { lockLibraries } from '../../library/readings'
import { addBookInTransaction } from '../../library/userBooks'
import { membersOfSharedRead, notifyClub, notifySharedRead } from '../updates'
import { isParticipant, findMember, loadSharedReads } from './sharedReads'

type Read = typeof groupReads.$inferSelect

/** Holds a read until the transaction ends, so that people come and go one after another. */
export async function lockSharedRead(tx: Db, readId: Id): Promise<Read | undefined> {
  const [read] = await tx.select().from(groupReads).where(eq(groupReads.id, readId)).for('update')
  return read
}

/** Makes somebody a reader of a read. A work that is missing comes into the library: on the pile until the start. */
export async function joinSharedRead(tx: Db, reader: Id, read: Read, today: Day, role: MemberRole = 'member') {
  const fellows = await tx.select({ id: readMembers.userId }).from(readMembers)
    .where(and(eq(readMembers.readId, read.id), eq(readMembers.status, 'joined')))
  // The first partner makes a buddy read what it is, for whoever waited, too.
  const rewarded = [reader, ...read.kind === 'buddy' && fellows.length === 1 ? fellows.map(({ id }) => id) : []]
  await lockLibraries(tx, rewarded)

  await tx.insert(readMembers).values({ readId: read.id, userId: reader, role, status: 'joined', joinedAt: now() })
    .onConflictDoUpdate({
      target: [readMembers.readId, readMembers.userId],
      // Who comes back has joined on the first day.
      set: { status: 'joined', joinedAt: sql`coalesce(read_members.joined_at, excluded.joined_at)`, leftAt: null },
    })
  await addBookInTransaction(tx, reader, { workId: read.workId, status: today < read.startsOn ? 'tbr' : 'reading', localDate: today })
  for (const each of rewarded) await awardBadges(tx, each, { today })
}

/** Invites people to a read in the order of the list; who is in it or invited already is passed over. */
export async function inviteToSharedRead(tx: Db, readId: Id, people: readonly Id[], invitedBy: Id) {
  const invited = invitations(people, invitedBy).map(each => ({ readId, ...each }))
  if (invited.length) await tx.insert(readMembers).values(invited).onConflictDoNothing()
}

/** A moment apart, so that they stay in order. */
export function invitations(people: readonly Id[], invitedBy: Id) {
  return people.map((userId, index) => ({
    userId, invitedBy, status: 'invited' as const, invitedAt: new Date(now().getTime() + index),
  }))
}

/** Accepts an invitation; members of a club need none to read its book along. */
export function acceptSharedRead(db: Db, reader: Id, readId: Id, today: Day): Promise<void> {
  return db.transaction(async tx => {
    const read = requireFound(await lockSharedRead(tx, readId))
    const [own] = await tx.select({ status: readMembers.status }).from(readMembers)
      .where(and(eq(readMembers.readId, readId), eq(readMembers.userId, reader))).for('update')
    if (own?.status === 'joined') return
    const isInClub = read.clubId !== null && await acceptClubInvitation(tx, reader, read.clubId)
    if (read.endedAt || (!isInClub && own?.status !== 'invited')) throw new ApiError('not_found')
    await joinSharedRead(tx, reader, read, today)
    await notifySharedRead(tx, readId)
  })
}

/** Makes an invited person a member, and tells whether the reader is one now. */
export async function acceptClubInvitation(tx: Db, reader: Id, clubId: Id): Promise<boolean> {
  const own = and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, reader))
  const joined = await tx.update(clubMembers).set({ status: 'joined', joinedAt: now() })
    .where(and(own, eq(clubMembers.status, 'invited'))).returning({ clubId: clubMembers.clubId })
  if (joined.length) await notifyClub(tx, clubId)
  return await tx.$count(clubMembers, own) > 0
}

/** Declines an invitation, or leaves a read. Book, progress and sessions stay with the reader. */
export async function leaveSharedRead(tx: Db, reader: Id, readId: Id) {
  const read = await lockSharedRead(tx, readId)
  const before = await membersOfSharedRead(tx, readId)
  if (!read || !before.includes(reader)) return
  const shared = requireFound((await loadSharedReads(tx, reader, sql`group_reads.id = ${readId}`))[0])
  const own = and(eq(readMembers.readId, readId), eq(readMembers.userId, reader))
  await tx.delete(readMembers).where(and(own, eq(readMembers.status, 'invited')))
  await tx.update(readMembers)
    .set({ status: 'left', leftAt: now(), finishedOn: findMember(shared, reader)?.finishedOn ?? null }).where(own)
  const isRead = shared.members.some(member =>
    member.person.id !== reader && member.status === 'joined' && isParticipant(member))
  // A club's book waits for new readers until the next one.
  if (!isRead && read.kind === 'buddy' && !read.endedAt) {
    await tx.update(groupReads).set({ endedAt: now() }).where(eq(groupReads.id, readId))
  }
  await notifySharedRead(tx, readId, before)
}
