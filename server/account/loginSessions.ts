import { and, eq, lt, ne, sql, type SQL } from 'drizzle-orm'
import type { Id, LoginSession } from '@contract/records'
import { ago } from '../clock'
import { queryJsonList, type Db, type JsonText } from '../db'
import { sessions } from '../db/schema'
import { loginSessionMs, type Reader } from '../http/access'
import { publishEvent } from '../live'
import { instant, jsonObject } from '../records/jsonObject'

const sessionRecord = (currentSessionId: string) => jsonObject<LoginSession>({
  id: sessions.id,
  label: sessions.label,
  lastSeenAt: instant(sessions.lastSeenAt),
  current: sql`sessions.id = ${currentSessionId}`,
})

export function loadLoginSessions(db: Db, { id, sessionId }: Reader): Promise<JsonText<LoginSession[]>> {
  return queryJsonList<LoginSession>(db, sql`
    select ${sessionRecord(sessionId)} as record from sessions
    where user_id = ${id} and last_seen_at > ${ago(loginSessionMs).toISOString()}
    order by sessions.id = ${sessionId} desc, last_seen_at desc, id`)
}

/** Ends a session of an account, and does nothing if it has ended already. */
export function endLoginSession(db: Db, userId: Id, sessionId: Id): Promise<void> {
  return db.transaction(tx => endMatchingSessions(tx, and(eq(sessions.userId, userId), eq(sessions.id, sessionId))))
}

/** Ends all sessions of an account except one. Without `exceptSessionId`, ends them all. */
export function endLoginSessions(tx: Db, userId: Id, exceptSessionId?: Id): Promise<void> {
  const isEnded = exceptSessionId ? ne(sessions.id, exceptSessionId) : undefined
  return endMatchingSessions(tx, and(eq(sessions.userId, userId), isEnded))
}

/** Deletes expired sessions, since their labels reveal which devices a reader has used. */
export async function deleteExpiredSessions({ db }: { db: Db }) {
  await db.delete(sessions).where(lt(sessions.lastSeenAt, ago(loginSessionMs)))
}

/** Deletes sessions, and publishes an event that closes their event streams. */
async function endMatchingSessions(tx: Db, condition: SQL | undefined) {
  const endedSessions = await tx.delete(sessions).where(condition).returning({ id: sessions.id })
  await publishEvent(tx, { kind: 'signedOut', sessions: endedSessions.map(session => session.id) })
}
