import { streamSSE } from 'hono/streaming'
import type { ChatMessage, Id } from '@contract/records'
import type { Db, JsonText } from '../db'
import { Routes } from '../http/routes'
import { messageFor } from './messages'
import type { LiveEvent } from './index'

export const live = new Routes()

const keepAlive = 20_000

type Message = Promise<JsonText<ChatMessage> | null>
const lookedUp = new WeakMap<LiveEvent, Map<Id, Message>>()

/** Looks a message up once for each reader, however many streams they have. */
function messageOf(db: Db, readerId: Id, news: LiveEvent & { kind: 'message' }): Message {
  const known = lookedUp.get(news) ?? new Map<Id, Message>()
  const message = known.get(readerId) ?? messageFor(db, readerId, news.messageId)
  lookedUp.set(news, known.set(readerId, message))
  return message
}

live.reader('GET /social/stream', { limit: 'none' }, ({ db, reader, eventStreams: streams, http }) => {
  // Proxies hold back what they think is a page.
  http.header('X-Accel-Buffering', 'no')
  return streamSSE(http, async stream => {
    let end = () => {}
    const ended = new Promise<void>(resolve => { end = resolve })
    let sent = Promise.resolve()

    // One after another, so that messages keep the order in which they were stored.
    const send = (news: LiveEvent) => {
      sent = sent.then(async () => {
        if (news.kind === 'update') {
          await stream.writeSSE({ event: 'update', data: JSON.stringify({ groupReadId: news.groupReadId }) })
        } else if (news.kind === 'message') {
          const message = await messageOf(db, reader.id, news)
          if (message) await stream.writeSSE({ event: 'message', data: message.text })
        } else if (news.kind === 'changed') {
          await stream.writeSSE({ event: 'changed', data: '{}' })
        }
      }).catch(end)
    }

    const remove = streams.add({ readerId: reader.id, sessionId: reader.sessionId, hear: send, end })
    const keep = setInterval(() => void stream.write(': keep\n\n'), keepAlive)
    stream.onAbort(end)
    try {
      await stream.writeSSE({ event: 'ready', data: '{}' })
      await ended
    } finally {
      clearInterval(keep)
      remove()
    }
  })
})
