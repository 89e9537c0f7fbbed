import { streamSSE } from 'hono/streaming'
import { Routes } from '../http/routes'
import { messageFor } from './messages'
import type { News } from './index'

export const live = new Routes()

const keepAlive = 20_000

live.reader('GET /social/stream', { limit: 'none' }, ({ db, reader, live: streams, http }) => {
  // Proxies hold back what they think is a page.
  http.header('X-Accel-Buffering', 'no')
  return streamSSE(http, async stream => {
    let end = () => {}
    const ended = new Promise<void>(resolve => { end = resolve })
    let sent = Promise.resolve()

    // One after another, so that messages keep the order in which they were stored.
    const send = (news: News) => {
      sent = sent.then(async () => {
        if (news.kind === 'update') {
          await stream.writeSSE({ event: 'update', data: JSON.stringify({ groupReadId: news.groupReadId }) })
        } else if (news.kind === 'message') {
          const message = await messageFor(db, reader.id, news.messageId)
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
