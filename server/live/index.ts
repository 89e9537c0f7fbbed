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
const idsPerPayload = 150

/** Sends news with the transaction that causes it: nobody hears of it before the change can be read, or without it. */
export async function publishEvent(tx: Db, event: LiveEvent) {
  const { ids, withIds } = receiversOf(event)
  for (let start = 0; start < ids.length; start += idsPerPayload) {
    const payload = JSON.stringify(withIds(ids.slice(start, start + idsPerPayload)))
    await tx.execute(sql`select pg_notify(${channel}, ${payload})`)
  }
}

function receiversOf(event: LiveEvent) {
  return event.kind === 'signedOut'
    ? { ids: event.sessions, withIds: (sessions: Id[]): LiveEvent => ({ ...event, sessions }) }
    : { ids: [...new Set(event.to)], withIds: (to: Id[]): LiveEvent => ({ ...event, to }) }
}

interface EventStream {
  readerId: Id
  sessionId: Id
  hear: (event: LiveEvent) => void
  end: () => void
}

/** More than anybody has windows. Some may be left over from connections that broke without a word. */
const maxStreamsPerReader = 30

/** The open event streams of this server. */
export interface EventStreams {
  add: (stream: EventStream) => () => void
  endAll: () => void
}

export async function openEventStreams(database: Database): Promise<EventStreams> {
  const streams = new Set<EventStream>()
  const endAll = () => streams.forEach(stream => stream.end())

  function forward(payload: string) {
    const event = JSON.parse(payload) as LiveEvent
    for (const stream of streams) {
      if (event.kind === 'signedOut') {
        if (event.sessions.includes(stream.sessionId)) stream.end()
        continue
      }
      const hasCausedEvent = event.kind === 'changed' && event.by === stream.sessionId
      if (event.to.includes(stream.readerId) && !hasCausedEvent) stream.hear(event)
    }
  }

  // After a gap the clients come back and load again what they show.
  await database.listen(channel, forward, endAll)
  return {
    add(stream) {
      const openStreams = [...streams].filter(({ readerId }) => readerId === stream.readerId)
      if (openStreams.length >= maxStreamsPerReader) openStreams[0]?.end()
      streams.add(stream)
      return () => { streams.delete(stream) }
    },
    endAll,
  }
}
