import { eq, lt, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { ago, dayMs, now } from '../clock'
import type { Db } from '../db'
import { feedback, groupReads, users } from '../db/schema'
import { lockLibraries } from '../library/readings'
import type { Services } from '../services'
import { transferOwnedClubs, reopenClubs } from '../social/clubs/ownership'
import { notifyConnectedReaders } from '../social/updates'
import { endLoginSessions } from './loginSessions'

const gracePeriodMs = 30 * dayMs

/** Hides an account from everybody else. Signing in within thirty days restores it. */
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

/** Deletes accounts thirty days after they were marked. Their feedback stays, without the email address. */
export async function eraseAccounts({ db }: Services) {
  await db.transaction(async tx => {
    // Lock the accounts, since a sign-in could restore one at this moment.
    const expiredAccounts = await tx.select({ id: users.id }).from(users)
      .where(lt(users.erasureAt, ago(gracePeriodMs))).for('update')
    for (const { id } of expiredAccounts) {
      await markBooksAsReadTogether(tx, id)
      await tx.update(feedback).set({ email: null }).where(eq(feedback.userId, id))
      await tx.delete(users).where(eq(users.id, id))
    }
    if (expiredAccounts.length) await deleteEmptyClubsAndReads(tx)
  })
}

/** Books that others have finished with this reader still count as read together after the account is gone. */
async function markBooksAsReadTogether(tx: Db, userId: Id) {
  await tx.update(groupReads).set({ fellowUntil: now() }).where(sql`group_reads.id in (
    select read_id from read_members where user_id = ${userId} and (status = 'joined' or finished_on is not null))`)
}

/**
 * Deletes clubs and shared reads without readers, since their names and plans are personal data as well. A club
 * that all members have left stays as long as one of them has an account, since they keep what they read and wrote.
 */
async function deleteEmptyClubsAndReads(tx: Db) {
  const hasClubMember = sql`exists (select from club_members where club_id = clubs.id and status = 'joined')`
  const hasReaderOfItsBooks = sql`exists (
    select from group_reads join read_members on read_id = group_reads.id
    where group_reads.club_id = clubs.id and status <> 'invited')`
  const hasReadMember = sql`exists (select from read_members where read_id = group_reads.id)`
  await tx.execute(sql`delete from clubs where not ${hasClubMember} and not ${hasReaderOfItsBooks}`)
  await tx.execute(sql`delete from group_reads where club_id is null and not ${hasReadMember}`)
}
