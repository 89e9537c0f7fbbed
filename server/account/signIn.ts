/*
 * Creates accounts and signs readers in. Both ways end in the same last step, which starts a
 * session and returns the current user together with its token. Signing up adds account and
 * session in one transaction, while signing in checks the password first and opens a transaction
 * only for the session.
 */
import { and, eq, or } from 'drizzle-orm'
import type { Context } from 'hono'
import type { Id, SignedIn } from '@contract/records'
import type { SignIn, SignUp } from '@contract/requests/account'
import type { Db } from '../db'
import { dayRules, readerSettings, users } from '../db/schema'
import { startLoginSession } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import type { Services } from '../services'
import { loadCurrentUser, translateNameConflicts } from './currentUser'
import { restoreAccount } from './erasure'
import { requireCorrectPassword, hashPassword } from './passwords'

interface Requester { http: Context, address: string }

export async function signUp(
  services: Services, { http }: Requester, { password, ...names }: SignUp,
): Promise<SignedIn> {
  const passwordHash = await hashPassword(password)
  return translateNameConflicts(() => services.db.transaction(async tx => {
    const userId = await addAccount(tx, { ...names, passwordHash })
    // The services get `tx` as their database, since the new account isn't visible outside the
    // transaction before it commits.
    return startSession({ ...services, db: tx }, http, userId)
  }))
}

type Account = Pick<typeof users.$inferInsert, 'email' | 'username' | 'displayName' | 'passwordHash' | 'createdAt'>

export async function addAccount(tx: Db, account: Account): Promise<string> {
  const [user] = await tx.insert(users).values(account).returning({ id: users.id })
  const userId = requireFound(user).id
  // Inserts only the user ID, so the returned values are the database's defaults. The first day
  // rule copies them.
  const [defaultSettings] = await tx.insert(readerSettings).values({ userId }).returning()
  const { threshold, dailyGoalMinutes, freezes } = requireFound(defaultSettings)
  await tx.insert(dayRules).values({ userId, day: beforeAllDays, threshold, dailyGoalMinutes, freezes })
  return userId
}

/**
 * Dates the first rule before the account itself exists.
 */
const beforeAllDays = '0001-01-01'

export async function signIn(
  services: Services, { http, address }: Requester, { login, password }: SignIn,
): Promise<SignedIn> {
  const columns = {
    id: users.id, passwordHash: users.passwordHash, blockedAt: users.blockedAt, erasureAt: users.erasureAt,
  }
  const [user] = await services.db.select(columns).from(users)
    .where(or(eq(users.email, login), eq(users.username, login)))
  // Runs for unknown logins too: for `nobody`, the hash is undefined and the account is `nobody`.
  // The error code is the same as for a wrong password.
  await requireCorrectPassword(services, {
    password, hash: user?.passwordHash, account: user?.id ?? login, address, errorCode: 'invalid_credentials',
  })
  if (!user) throw new ApiError('invalid_credentials')
  // Comes after the password check, so only someone who knows the password learns of the block.
  if (user.blockedAt) throw new ApiError('account_blocked')
  if (user.erasureAt) await restoreAccount(services.db, user.id)
  return services.db.transaction(async tx => {
    // A password change ends all sessions. If it happened since the check, don't start one with the old password.
    const hasSamePassword = and(eq(users.id, user.id), eq(users.passwordHash, user.passwordHash))
    // The share lock makes a concurrent password change wait for this transaction. It then finds
    // the new session and ends it with the others.
    const [unchangedUser] = await tx.select({ id: users.id }).from(users).where(hasSamePassword).for('share')
    if (!unchangedUser) throw new ApiError('invalid_credentials')
    return startSession({ ...services, db: tx }, http, user.id)
  })
}

async function startSession({ db, config }: Services, http: Context, userId: Id): Promise<SignedIn> {
  const token = await startLoginSession(db, config, http, userId)
  // Parses the user's JSON text into an object, so the token's fields can be added.
  return { ...(await loadCurrentUser(db, userId)).parse(), ...token }
}
