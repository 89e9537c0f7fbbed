import { eq, lt, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { ago, dayLength, now } from '../clock'
import type { Db } from '../db'
import { feedback, groupReads, users } from '../db/schema'
import { lockLibraries } from '../library/readings'
import type { Services } from '../services'
import { transferOwnedClubs, reopenClubs } from '../social/clubs/ownership'
import { notifyConnectedReaders } from '../social/updates'
import { endLoginSessions } from './loginSessions'

const gracePeriodMs = 30 * dayLength

/** From here on the account doesn't exist for anybody else. Signing in within thirty days brings it back. */
export async function markForErasure(db: Db, userId: Id) {
  await db.transaction(async tx => {
    await lockLibraries(tx, [userId])
    await tx.update(users).set({ erasureAt: now() }).where(eq(users.id, userId))
    await transferOwnedClubs(tx, userId)
    await endLoginSessions(tx, userId)
    await notifyConnectedReaders(tx, userId)
  })
}

export async function restoreAccount(db: Db, userId: Id) {
  await db.transaction(async tx => {
    await lockLibraries(tx, [userId])
    const [user] = await tx.select({ erasureAt: users.erasureAt }).from(users).where(eq(users.id, userId)).for('update')
    if (!user?.erasureAt) return
    await tx.update(users).set({ erasureAt: null }).where(eq(users.id, userId))
    await reopenClubs(tx, userId)
    await notifyConnectedReaders(tx, userId)
  })
}

/** Deletes what belongs to accounts whose time is up. Feedback stays, without a name. */
export async function eraseAccounts({ db }: Services) {
  await db.transaction(async tx => {
    // Held, since a sign-in at this very moment may bring an account back.
    const expiredAccounts = await tx.select({ id: users.id }).from(users).where(lt(users.erasureAt, ago(gracePeriodMs))).for('update')
    for (const { id } of expiredAccounts) {
      await rememberFellowReader(tx, id)
      await tx.update(feedback).set({ email: null }).where(eq(feedback.userId, id))
      await tx.delete(users).where(eq(users.id, id))
    }
    if (expiredAccounts.length) await deleteEmptyClubsAndReads(tx)
  })
}

/** Whoever has finished a book with somebody has done so, though nothing will tell with whom. */
async function rememberFellowReader(tx: Db, userId: Id) {
  await tx.update(groupReads).set({ fellowUntil: now() }).where(sql`group_reads.id in (
    select read_id from read_members where user_id = ${userId} and (status = 'joined' or finished_on is not null))`)
}

/**
 * Clubs and reads in which nobody is left: their names and plans were somebody's, too. What those who have left a club
 * read and said there stays theirs.
 */
async function deleteEmptyClubsAndReads(tx: Db) {
  await tx.execute(sql`
    delete from clubs where not exists (select from club_members where club_id = clubs.id and status = 'joined')
      and not exists (
        select from group_reads join read_members on read_id = group_reads.id
        where group_reads.club_id = clubs.id and status <> 'invited')`)
  await tx.execute(sql`
    delete from group_reads where club_id is null and not exists (select from read_members where read_id = group_reads.id)`)
}
