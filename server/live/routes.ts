/*
 * Serves the event stream that keeps a reader's open pages current. Each connection registers
 * itself with the server's streams, which call `send` for events and `end` to close it. The
 * handler then waits until a sign-out, a failed write, a disconnect or the server ends it, and
 * cleans up.
 */
import { streamSSE, type SSEStreamingApi } from 'hono/streaming'
import type { ChatMessage, Id } from '@contract/records'
import type { Db, JsonText } from '../db'
import { Routes } from '../http/routes'
import { loadMessageFor } from './messages'
import type { LiveEvent } from './index'

export const live = new Routes()

const keepAliveMs = 20_000

type Message = Promise<JsonText<ChatMessage> | null>
/**
 * Streams on this server get the same event object, so it can serve as the key. Entries vanish
 * once the event is garbage collected.
 */
const messagesByEvent = new WeakMap<LiveEvent, Map<Id, Message>>()

/** Loads a message once per reader, even if they have several open streams. */
function loadMessageOnce(db: Db, readerId: Id, event: LiveEvent & { kind: 'message' }): Message {
  const requestedMessages = messagesByEvent.get(event) ?? new Map<Id, Message>()
  messagesByEvent.set(event, requestedMessages)
  // Keeps the promise and not its result, so a second stream joins a query that is still running:
  // three open tabs cost one query. A failure is shared too.
  const message = requestedMessages.get(readerId) ?? loadMessageFor(db, readerId, event.messageId)
  requestedMessages.set(readerId, message)
  return message
}

async function writeEvent(stream: SSEStreamingApi, db: Db, readerId: Id, event: LiveEvent) {
  if (event.kind === 'update') {
    await stream.writeSSE({ event: 'update', data: JSON.stringify({ groupReadId: event.groupReadId }) })
  } else if (event.kind === 'message') {
    const message = await loadMessageOnce(db, readerId, event)
    // Null means that one of the two has blocked the other, so the event is dropped silently. The
    // text is already JSON.
    if (message) await stream.writeSSE({ event: 'message', data: message.text })
  } else if (event.kind === 'changed') {
    await stream.writeSSE({ event: 'changed', data: '{}' })
  }
}

live.reader('GET /social/stream', { limit: 'none' }, ({ db, reader, eventStreams: streams, http }) => {
  // Tell proxies not to buffer the stream.
  http.header('X-Accel-Buffering', 'no')
  return streamSSE(http, async stream => {
    // The promise's callback runs at once, so `end` is the real resolver before anything below can
    // call it. Further calls do nothing.
    let end = () => {}
    const untilEnd = new Promise<void>(resolve => { end = resolve })
    let lastWrite = Promise.resolve()

    // Write events one after another, so that messages arrive in the order in which they were stored.
    const send = (event: LiveEvent) => {
      // A failed write or load ends the stream instead of leaving a gap in it.
      lastWrite = lastWrite.then(() => writeEvent(stream, db, reader.id, event)).catch(end)
    }

    // Registered before 'ready' goes out, so a client that has seen 'ready' misses no later event.
    const removeStream = streams.add({ readerId: reader.id, sessionId: reader.sessionId, send, end })
    // A line that starts with a colon is a comment in this format, which clients ignore.
    const keepAliveTimer = setInterval(() => void stream.write(': keep\n\n'), keepAliveMs)
    stream.onAbort(end)
    try {
      await stream.writeSSE({ event: 'ready', data: '{}' })
      await untilEnd
    } finally {
      clearInterval(keepAliveTimer)
      removeStream()
    }
  })
})
