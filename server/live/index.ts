import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import type { Database, Db } from '../db'

/**
 * News for readers, sent through the database so that every server hears it. Only ids travel: what a message says is
 * loaded for each receiver, who may see it otherwise than the next.
 */
export type LiveEvent =
  | { kind: 'update', to: Id[], groupReadId?: Id }
  | { kind: 'message', to: Id[], messageId: Id }
  /** The reader has changed something in the session `by`, which knows; without one it changed by itself. */
  | { kind: 'changed', to: Id[], by?: Id }
  | { kind: 'signedOut', sessions: Id[] }

// Named in db/sql/triggers.sql, too.
const channel = 'ruvo_news'
// A payload holds at most 8,000 bytes.
const idsInPayload = 150

/** Sends news with the transaction that causes it: nobody hears of it before the change can be read, or without it. */
export async function publishEvent(tx: Db, news: LiveEvent) {
  const { ids, withIds } = split(news)
  for (let start = 0; start < ids.length; start += idsInPayload) {
    const payload = JSON.stringify(withIds(ids.slice(start, start + idsInPayload)))
    await tx.execute(sql`select pg_notify(${channel}, ${payload})`)
  }
}

function split(news: LiveEvent) {
  return news.kind === 'signedOut'
    ? { ids: news.sessions, withIds: (sessions: Id[]): LiveEvent => ({ ...news, sessions }) }
    : { ids: [...new Set(news.to)], withIds: (to: Id[]): LiveEvent => ({ ...news, to }) }
}

interface Listener {
  readerId: Id
  sessionId: Id
  hear: (news: LiveEvent) => void
  end: () => void
}

/** More than anybody has windows. Some may be left over from connections that broke without a word. */
const mostOfOneReader = 30

/** The open event streams of this server. */
export interface EventStreams {
  add: (listener: Listener) => () => void
  endAll: () => void
}

export async function openEventStreams(database: Database): Promise<EventStreams> {
  const listeners = new Set<Listener>()
  const endAll = () => listeners.forEach(listener => listener.end())

  function hear(payload: string) {
    const news = JSON.parse(payload) as LiveEvent
    for (const listener of listeners) {
      if (news.kind === 'signedOut') {
        if (news.sessions.includes(listener.sessionId)) listener.end()
      } else if (news.to.includes(listener.readerId) && !(news.kind === 'changed' && news.by === listener.sessionId)) {
        listener.hear(news)
      }
    }
  }

  // After a gap the clients come back and load again what they show.
  await database.listen(channel, hear, endAll)
  return {
    add(listener) {
      const own = [...listeners].filter(({ readerId }) => readerId === listener.readerId)
      if (own.length >= mostOfOneReader) own[0]?.end()
      listeners.add(listener)
      return () => { listeners.delete(listener) }
    },
    endAll,
  }
}
