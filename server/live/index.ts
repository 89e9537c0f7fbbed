import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import type { Database, Db } from '../db'

/**
 * An event for readers' open pages, sent through the database to all servers. It only contains ids. Messages are loaded
 * for each receiver, since not everybody may see them.
 */
export type LiveEvent =
  | { kind: 'update', to: Id[], groupReadId?: Id }
  | { kind: 'message', to: Id[], messageId: Id }
  /** The reader's data has changed. `by` is the session that caused it and doesn't need the event. */
  | { kind: 'changed', to: Id[], by?: Id }
  | { kind: 'signedOut', sessions: Id[] }

// db/sql/triggers.sql uses this name, too.
const channel = 'ruvo_news'
// PostgreSQL allows payloads of up to 8,000 bytes.
const idsPerPayload = 150

/** Sends an event when the transaction commits, and none if it is rolled back. */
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
  send: (event: LiveEvent) => void
  end: () => void
}

/** More than anybody needs. Streams of broken connections can stay open for a while, so the first one is closed. */
const maxStreamsPerReader = 30

/** The open event streams of this server. */
export interface EventStreams {
  add: (stream: EventStream) => () => void
  endAll: () => void
}

function deliver(event: LiveEvent, stream: EventStream) {
  if (event.kind === 'signedOut') {
    if (event.sessions.includes(stream.sessionId)) stream.end()
    return
  }
  const hasCausedEvent = event.kind === 'changed' && event.by === stream.sessionId
  if (event.to.includes(stream.readerId) && !hasCausedEvent) stream.send(event)
}

export async function openEventStreams(database: Database): Promise<EventStreams> {
  const streams = new Set<EventStream>()
  const endAll = () => streams.forEach(stream => stream.end())

  const forward = (payload: string) => {
    const event = JSON.parse(payload) as LiveEvent
    streams.forEach(stream => deliver(event, stream))
  }

  // If events may have been missed, end all streams. The clients then reconnect and refetch.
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
