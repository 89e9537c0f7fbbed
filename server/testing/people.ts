/*
 * Creates readers and the ties between them with the database handle instead of API requests.
 * `addReader` stores an account and a session, then returns a caller that holds the session's
 * token, so its requests are signed in.
 */
import { eq } from 'drizzle-orm'
import { hashPassword } from '../account/passwords'
import { addAccount } from '../account/signIn'
import type { Db } from '../db'
import { blocks, friendships, readerSettings, sessions, users } from '../db/schema'
import { hashToken, newToken } from '../http/access'
import { Caller, type SendRequest } from './caller'

export interface NewReader {
  settings?: Partial<typeof readerSettings.$inferInsert>
  timeZone?: string
}

/** The password of all readers in tests. */
export const password = 'a test password'
/**
 * Hashed once while the module loads, so all readers share it and adding one costs no further
 * hashing.
 */
const passwordHash = await hashPassword(password)

export class TestReader extends Caller {
  constructor(readonly id: string, readonly username: string, request: SendRequest, token: string) {
    super(request, token)
  }
}

export async function addReader(
  db: Db, request: SendRequest, username: string, details: NewReader,
): Promise<TestReader> {
  const { settings, timeZone = 'UTC' } = details
  const displayName = username[0]?.toUpperCase() + username.slice(1)
  const id = await addAccount(db, { username, email: `${username}@example.org`, displayName, passwordHash })
  await db.update(users).set({ timeZone }).where(eq(users.id, id))
  if (settings) await db.update(readerSettings).set(settings).where(eq(readerSettings.userId, id))
  // The table gets only the hash, so the plain token must be kept here for the returned reader.
  const token = newToken()
  await db.insert(sessions).values({ userId: id, tokenHash: hashToken(token), label: 'Tests' })
  return new TestReader(id, username, request, token)
}

type HasId = { id: string }

export async function befriend(db: Db, a: HasId, b: HasId) {
  // A friendship is two rows, one for each direction. A block is a single row, so there the order
  // matters.
  await db.insert(friendships).values([{ userId: a.id, friendId: b.id }, { userId: b.id, friendId: a.id }])
}

export async function block(db: Db, blocker: HasId, blocked: HasId) {
  await db.insert(blocks).values({ userId: blocker.id, blockedId: blocked.id })
}
