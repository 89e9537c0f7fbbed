import { eq, sql } from 'drizzle-orm'
import type { AccountSecurity, CurrentUser, Id } from '@contract/records'
import { now } from '../clock'
import { queryJson, type Db, type JsonText } from '../db'
import { passwordResets, users } from '../db/schema'
import { requireFound } from '../http/errors'
import { instant, jsonObject } from '../records/jsonObject'
import { currentUser, translateNameConflicts } from './currentUser'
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
  await translateNameConflicts(() => db.transaction(async tx => {
    await tx.update(users).set({ email, emailChangedAt: now() }).where(eq(users.id, userId))
    // Whoever reads the mails of the former address must not get in with a link that went there.
    await tx.delete(passwordResets).where(eq(passwordResets.userId, userId))
  }))
  return currentUser(db, userId)
}

export async function changePassword(db: Db, userId: Id, password: string, currentSessionId: Id) {
  const hash = await hashPassword(password)
  await db.transaction(tx => setPassword(tx, userId, hash, currentSessionId))
}

/** Ends every session but the one that may stay, and makes open reset links worthless. */
export async function setPassword(tx: Db, userId: Id, passwordHash: string, exceptSessionId?: Id) {
  await tx.update(users).set({ passwordHash, passwordChangedAt: now() }).where(eq(users.id, userId))
  await tx.delete(passwordResets).where(eq(passwordResets.userId, userId))
  await endLoginSessions(tx, userId, exceptSessionId)
}
