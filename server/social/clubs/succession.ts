/*
 * Hands a founder's clubs to other members when the founder goes, and gives back the closed ones
 * on return. The `moment` links the two directions: it is written to each club that closes and to
 * its current read, and `reopenClubs` looks for exactly that value. A caller that wants to undo
 * `passOnClubs` must therefore pass the same moment again.
 */
import { and, eq, isNull, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { now } from '../../clock'
import { rows, type Db } from '../../db'
import { clubMembers, clubs, groupReads } from '../../db/schema'

/** Gives every club that a reader founded to its longest-standing member; a club without one is closed. */
export async function passOnClubs(tx: Db, founderId: Id, moment: Date) {
  // The list is complete before the loop starts, since `passOnClub` changes the role that this
  // query filters on.
  const founded = await tx.select({ clubId: clubMembers.clubId }).from(clubMembers)
    .where(and(eq(clubMembers.userId, founderId), eq(clubMembers.role, 'owner')))
  for (const { clubId } of founded) await passOnClub(tx, clubId, founderId, moment)
}

export async function passOnClub(tx: Db, clubId: Id, founderId: Id, moment = now()) {
  await tx.update(clubMembers).set({ role: 'member' })
    .where(and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, founderId)))
  // Invited readers and accounts awaiting erasure can't inherit. Of two members who joined at the
  // same time, the one with the lower id does.
  const [heir] = await rows<{ userId: Id }>(tx, sql`
    select user_id as "userId" from club_members join users on users.id = user_id
    where club_id = ${clubId} and status = 'joined' and user_id <> ${founderId} and erasure_at is null
    order by joined_at, user_id limit 1`)
  if (heir) {
    await tx.update(clubMembers).set({ role: 'owner' })
      .where(and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, heir.userId)))
  } else {
    await tx.update(clubs).set({ closedAt: moment }).where(eq(clubs.id, clubId))
    await tx.update(groupReads).set({ endedAt: moment })
      .where(and(eq(groupReads.clubId, clubId), isNull(groupReads.endedAt)))
  }
}

/** Gives a founder who comes back the clubs that were closed at their going, since nobody else was there. */
export async function reopenClubs(tx: Db, founderId: Id, moment: Date) {
  // Clubs closed at another time stay closed. `returning` yields just the clubs reopened here, so
  // a second call with the same moment finds none and changes no roles.
  const reopened = await tx.update(clubs).set({ closedAt: null }).where(and(eq(clubs.closedAt, moment), sql`
    clubs.id in (select club_id from club_members where user_id = ${founderId} and status = 'joined')`)).returning()
  for (const { id } of reopened) {
    await tx.update(clubMembers).set({ role: 'owner' })
      .where(and(eq(clubMembers.clubId, id), eq(clubMembers.userId, founderId)))
    // Reads that had ended before the club closed carry an earlier time and stay ended.
    await tx.update(groupReads).set({ endedAt: null })
      .where(and(eq(groupReads.clubId, id), eq(groupReads.endedAt, moment)))
  }
}
