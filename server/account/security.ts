/*
 * Reports when email address and password last changed, and changes them. Both changes also delete
 * the account's reset links in the same transaction, so an old link can't outlive them. Storing a
 * password is a separate step that takes a finished hash and an open transaction, so that changing
 * and resetting a password can share it.
 */
import { eq, sql } from 'drizzle-orm'
import type { AccountSecurity, CurrentUser, Id } from '@contract/records'
import { now } from '../clock'
import { queryJson, type Db, type JsonText } from '../db'
import { passwordResets, users } from '../db/schema'
import { requireFound } from '../http/errors'
import { instant, jsonObject } from '../records/jsonObject'
import { loadCurrentUser, translateNameConflicts } from './currentUser'
import { endLoginSessions } from './loginSessions'
import { hashPassword } from './passwords'

const securityRecord = jsonObject<AccountSecurity>({
  emailChangedAt: instant(users.emailChangedAt),
  passwordChangedAt: instant(users.passwordChangedAt),
})

export async function loadAccountSecurity(db: Db, userId: Id): Promise<JsonText<AccountSecurity>> {
  return requireFound(await queryJson<AccountSecurity>(db, sql`select ${securityRecord} from users where id = ${userId}`))
}

export async function changeEmail(db: Db, userId: Id, email: string): Promise<JsonText<CurrentUser>> {
  // The translation wraps the whole transaction, so on a conflict everything is rolled back before
  // the error is translated.
  await translateNameConflicts(() => db.transaction(async tx => {
    await tx.update(users).set({ email, emailChangedAt: now() }).where(eq(users.id, userId))
    // Reset links that were mailed to the former address must not give access any more.
    await tx.delete(passwordResets).where(eq(passwordResets.userId, userId))
  }))
  return loadCurrentUser(db, userId)
}

export async function changePassword(db: Db, userId: Id, password: string, currentSessionId: Id) {
  // Hashed first, so no transaction stays open meanwhile.
  const hash = await hashPassword(password)
  await db.transaction(tx => setPassword(tx, userId, hash, currentSessionId))
}

/** Stores a new password, revokes reset links, and ends all sessions except one. */
export async function setPassword(tx: Db, userId: Id, passwordHash: string, exceptSessionId?: Id) {
  await tx.update(users).set({ passwordHash, passwordChangedAt: now() }).where(eq(users.id, userId))
  await tx.delete(passwordResets).where(eq(passwordResets.userId, userId))
  // Runs in the caller's transaction: if it fails, the old password stays too.
  await endLoginSessions(tx, userId, exceptSessionId)
}
