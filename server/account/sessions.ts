import { and, eq, ne, sql } from 'drizzle-orm'
import type { LoginSession } from '@contract/records'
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
  current: sql`${sessions.id} = ${current}`,
})

export function loginSessions(db: Db, { id, sessionId }: Reader): Promise<JsonText<LoginSession[]>> {
  return jsonList<LoginSession>(db, sql`
    select ${sessionRecord(sessionId)} as record from sessions
    where user_id = ${id} and last_seen_at > ${ago(sessionLength).toISOString()}
    order by ${sessions.id} = ${sessionId} desc, last_seen_at desc, id`)
}

/** Ends one session, and tells whether there was one. Its streams close, and its next call finds nobody signed in. */
export function endSession(db: Db, userId: string, sessionId: string): Promise<boolean> {
  return db.transaction(async tx => {
    const ended = await tx.delete(sessions).where(and(eq(sessions.id, sessionId), eq(sessions.userId, userId)))
      .returning({ id: sessions.id })
    await announce(tx, { kind: 'signedOut', sessions: [sessionId] })
    return ended.length > 0
  })
}

/** Ends all sessions of an account, but for the one that is to stay. */
export async function endSessions(tx: Db, userId: string, staying?: string) {
  const others = staying ? ne(sessions.id, staying) : undefined
  const ended = await tx.delete(sessions).where(and(eq(sessions.userId, userId), others)).returning({ id: sessions.id })
  await announce(tx, { kind: 'signedOut', sessions: ended.map(session => session.id) })
}
