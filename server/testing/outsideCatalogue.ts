import { once } from 'node:events'
import { createServer } from 'node:http'
import sharp from 'sharp'

export interface StandIn {
  address: string
  /** The paths that were asked for, in their order. */
  asked: string[]
  /** What `/search.json` answers, by the `q`, `isbn` or `title` of the question. */
  works: Record<string, object[]>
  /** What any other path answers: a record, or an address to be sent on to. */
  others: Record<string, object | string>
  /** While it is broken it answers nothing. */
  broken: boolean
  stop: () => Promise<void>
}

/** A small outside catalogue for tests, with answers of the test's own. Every cover but number 404 is there. */
export async function startStandIn(): Promise<StandIn> {
  const cover = await sharp({ create: { width: 400, height: 600, channels: 3, background: '#3B5BA5' } }).jpeg().toBuffer()
  const server = createServer((request, response) => {
    const url = new URL(request.url ?? '/', 'http://stand.in')
    standIn.asked.push(url.pathname)
    if (standIn.broken) return void request.socket.destroy()
    if (url.pathname === '/search.json') {
      const question = ['q', 'isbn', 'title'].map(name => url.searchParams.get(name)).find(Boolean) ?? ''
      return void response.end(JSON.stringify({ docs: standIn.works[question] ?? [] }))
    }
    const other = standIn.others[url.pathname]
    if (typeof other === 'string') return void response.writeHead(302, { Location: other }).end()
    if (other) return void response.end(JSON.stringify(other))
    if (url.pathname.startsWith('/b/id/') && !url.pathname.includes('404')) return void response.end(cover)
    response.writeHead(404).end()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const bound = server.address()
  const standIn: StandIn = {
    address: `http://127.0.0.1:${typeof bound === 'object' ? bound?.port : ''}`,
    asked: [],
    works: {},
    others: {},
    broken: false,
    stop: async () => {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
  return standIn
}
