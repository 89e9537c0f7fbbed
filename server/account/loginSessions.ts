import { and, eq, lt, ne, sql, type SQL } from 'drizzle-orm'
import type { Id, LoginSession } from '@contract/records'
import { ago } from '../clock'
import { jsonList, type Db, type JsonText } from '../db'
import { sessions } from '../db/schema'
import { sessionLength, type Reader } from '../http/access'
import { announce } from '../live'
import { instant, record } from '../records/record'

const sessionRecord = (current: string) => record<LoginSession>({
  id: sessions.id,
  label: sessions.label,
  lastSeenAt: instant(sessions.lastSeenAt),
  current: sql`sessions.id = ${current}`,
})

export function loginSessions(db: Db, { id, sessionId }: Reader): Promise<JsonText<LoginSession[]>> {
  return jsonList<LoginSession>(db, sql`
    select ${sessionRecord(sessionId)} as record from sessions
    where user_id = ${id} and last_seen_at > ${ago(sessionLength).toISOString()}
    order by sessions.id = ${sessionId} desc, last_seen_at desc, id`)
}

/** Ends one session of an account; one that has ended already stays so. */
export function endSession(db: Db, userId: Id, sessionId: Id): Promise<void> {
  return db.transaction(tx => end(tx, and(eq(sessions.userId, userId), eq(sessions.id, sessionId))))
}

/** Ends all sessions of an account, but for the one that is to stay. */
export function endSessions(tx: Db, userId: Id, staying?: Id): Promise<void> {
  return end(tx, and(eq(sessions.userId, userId), staying ? ne(sessions.id, staying) : undefined))
}

/** What a browser called itself isn't kept once its session no longer counts. */
export async function forgetOldSessions({ db }: { db: Db }) {
  await db.delete(sessions).where(lt(sessions.lastSeenAt, ago(sessionLength)))
}

/** Their streams close, and their next calls find nobody signed in. */
async function end(tx: Db, which: SQL | undefined) {
  const ended = await tx.delete(sessions).where(which).returning({ id: sessions.id })
  await announce(tx, { kind: 'signedOut', sessions: ended.map(session => session.id) })
}
