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

/** Ends one session of an account; one that has ended already stays so. */
export function endLoginSession(db: Db, userId: Id, sessionId: Id): Promise<void> {
  return db.transaction(tx => endMatchingSessions(tx, and(eq(sessions.userId, userId), eq(sessions.id, sessionId))))
}

/** Ends all sessions of an account, but for the one that is to stay. */
export function endLoginSessions(tx: Db, userId: Id, exceptSessionId?: Id): Promise<void> {
  const isOther = exceptSessionId ? ne(sessions.id, exceptSessionId) : undefined
  return endMatchingSessions(tx, and(eq(sessions.userId, userId), isOther))
}

/** What a browser called itself isn't kept once its session no longer counts. */
export async function deleteExpiredSessions({ db }: { db: Db }) {
  await db.delete(sessions).where(lt(sessions.lastSeenAt, ago(loginSessionMs)))
}

/** Their streams close, and their next calls find nobody signed in. */
async function endMatchingSessions(tx: Db, condition: SQL | undefined) {
  const endedSessions = await tx.delete(sessions).where(condition).returning({ id: sessions.id })
  await publishEvent(tx, { kind: 'signedOut', sessions: endedSessions.map(session => session.id) })
}
