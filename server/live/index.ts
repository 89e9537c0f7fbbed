import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import type { Database, Db } from '../db'

/** An event for readers' open pages. It only contains the ids of messages, since not every receiver may see them. */
export type LiveEvent =
  | { kind: 'update', to: Id[], groupReadId?: Id }
  | { kind: 'message', to: Id[], messageId: Id }
  /** The reader's data has changed. `by` is the session that caused it and doesn't need the event. */
  | { kind: 'changed', to: Id[], by?: Id }
  | { kind: 'signedOut', sessions: Id[] }

// Also used in db/sql/triggers.sql, so change both together.
const channel = 'ruvo_news'
// PostgreSQL allows payloads of up to 8,000 bytes.
const idsPerPayload = 150

/** Sends an event to all servers when the transaction commits, and none if it is rolled back. */
export async function publishEvent(tx: Db, event: LiveEvent) {
  for (const smallEvent of splitByPayloadSize(event)) {
    await tx.execute(sql`select pg_notify(${channel}, ${JSON.stringify(smallEvent)})`)
  }
}

function splitByPayloadSize(event: LiveEvent): LiveEvent[] {
  if (event.kind === 'signedOut') return splitIds(event.sessions).map(sessions => ({ ...event, sessions }))
  return splitIds([...new Set(event.to)]).map(to => ({ ...event, to }))
}

function splitIds(ids: Id[]): Id[][] {
  const groups: Id[][] = []
  for (let start = 0; start < ids.length; start += idsPerPayload) groups.push(ids.slice(start, start + idsPerPayload))
  return groups
}

interface EventStream {
  readerId: Id
  sessionId: Id
  send: (event: LiveEvent) => void
  end: () => void
}

/** More than any reader needs. Broken connections can leave streams open, so the oldest is closed at this limit. */
const maxStreamsPerReader = 30

/** The open event streams of this server. */
export interface EventStreams { add: (stream: EventStream) => () => void, endAll: () => void }

function deliver(event: LiveEvent, stream: EventStream) {
  if (event.kind === 'signedOut') {
    if (event.sessions.includes(stream.sessionId)) stream.end()
    return
  }
  const isReceiver = event.to.includes(stream.readerId)
  const hasCausedEvent = event.kind === 'changed' && event.by === stream.sessionId
  if (isReceiver && !hasCausedEvent) stream.send(event)
}

export async function openEventStreams(database: Database): Promise<EventStreams> {
  const streams = new Set<EventStream>()
  const endAll = () => streams.forEach(stream => stream.end())

  const deliverToAll = (payload: string) => {
    const event = JSON.parse(payload) as LiveEvent
    streams.forEach(stream => deliver(event, stream))
  }

  // If events may have been missed, end all streams. The clients then reconnect and refetch.
  const onMissedEvents = endAll
  await database.listen(channel, deliverToAll, onMissedEvents)
  return {
    add(stream) {
      const streamsOfReader = [...streams].filter(({ readerId }) => readerId === stream.readerId)
      if (streamsOfReader.length >= maxStreamsPerReader) streamsOfReader[0]?.end()
      streams.add(stream)
      return () => { streams.delete(stream) }
    },
    endAll,
  }
}
