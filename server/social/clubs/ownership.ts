/*
 * Keeps a club going when its owner leaves or their account is to be erased, and restores clubs
 * that had to close. Everything runs in the caller's transaction. Closing stamps one time on the
 * club and its current read, and `reopenClubs` later uses that shared time to tell which read
 * ended with the club.
 */
import { and, eq, isNotNull, isNull, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { now } from '../../clock'
import { rows, type Db } from '../../db'
import { clubMembers, clubs, groupReads } from '../../db/schema'

/** Transfers each of the owner's clubs to its longest-standing other member. Clubs without one are closed. */
export async function transferOwnedClubs(tx: Db, ownerId: Id) {
  const ownedClubs = await tx.select({ clubId: clubMembers.clubId }).from(clubMembers)
    .where(and(eq(clubMembers.userId, ownerId), eq(clubMembers.role, 'owner')))
  for (const { clubId } of ownedClubs) await transferOrCloseClub(tx, clubId, ownerId)
}

const membershipOf = (userId: Id, clubId: Id) => and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, userId))

export async function transferOrCloseClub(tx: Db, clubId: Id, formerOwnerId: Id) {
  // The demotion comes first, so the club doesn't have two owners at any point. It matches nothing
  // if the former owner's row was already deleted, as in `leaveClub`.
  await tx.update(clubMembers).set({ role: 'member' }).where(membershipOf(formerOwnerId, clubId))
  // Accounts awaiting erasure are passed over, since the club would soon need another owner. The
  // user id settles ties between members who joined at the same time.
  const [successor] = await rows<{ userId: Id }>(tx, sql`
    select user_id as "userId" from club_members join users on users.id = user_id
    where club_id = ${clubId} and status = 'joined' and user_id <> ${formerOwnerId} and erasure_at is null
    order by joined_at, user_id limit 1`)
  if (successor) {
    await tx.update(clubMembers).set({ role: 'owner' }).where(membershipOf(successor.userId, clubId))
    return
  }
  // Taken once for both updates, because `reopenClubs` compares the two times for equality.
  const closedAt = now()
  await tx.update(clubs).set({ closedAt }).where(eq(clubs.id, clubId))
  await tx.update(groupReads).set({ endedAt: closedAt })
    .where(and(eq(groupReads.clubId, clubId), isNull(groupReads.endedAt)))
}

/** Reopens clubs that closed while the reader's account awaited erasure, and makes the reader their owner. */
export async function reopenClubs(tx: Db, readerId: Id) {
  const closedClubs = await tx.select({ id: clubs.id, closedAt: clubs.closedAt })
    .from(clubs).innerJoin(clubMembers, eq(clubMembers.clubId, clubs.id))
    .where(and(eq(clubMembers.userId, readerId), eq(clubMembers.status, 'joined'), isNotNull(clubs.closedAt)))
  for (const { id, closedAt } of closedClubs) {
    await tx.update(clubs).set({ closedAt: null }).where(eq(clubs.id, id))
    await tx.update(clubMembers).set({ role: 'owner' }).where(membershipOf(readerId, id))
    // If one read ended in spring and another when the club closed, only the second matches and
    // becomes current again. The query above returns closed clubs alone, so `?.` is there for the
    // nullable type.
    const endedWithClub = sql`group_reads.ended_at = ${closedAt?.toISOString()}`
    await tx.update(groupReads).set({ endedAt: null }).where(and(eq(groupReads.clubId, id), endedWithClub))
  }
}
