import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach } from 'vitest'

/**
 * A small outside catalogue for the tests of a file, with answers of each test's own. Every cover but number 404 is
 * there.
 */
export function useFakeCatalogue(): FakeCatalogue {
  const catalogue = new FakeCatalogue()
  beforeAll(() => catalogue.start())
  beforeEach(() => {
    Object.assign(catalogue, {
      requestedPaths: [], works: {}, otherResponses: {}, errorStatuses: [], broken: false, silent: false,
    })
  })
  afterAll(() => catalogue.stop())
  return catalogue
}

class FakeCatalogue {
  address = ''
  /** The paths that were asked for, in their order. */
  requestedPaths: string[] = []
  /** What `/search.json` answers, by the `q`, `isbn` or `title` of the question. */
  works: Record<string, object[]> = {}
  /** What any other path answers: a record, or an address to be sent on to. */
  otherResponses: Record<string, object | string> = {}
  /** The statuses with which it refuses the next calls, one after another. */
  errorStatuses: number[] = []
  /** While it is broken it answers nothing. */
  broken = false
  /** While it is silent it doesn't even hang up. */
  silent = false

  private cover = Buffer.from('')
  private readonly server = createServer((request, response) => this.respond(request, response))

  async start() {
    const picture = sharp({ create: { width: 400, height: 600, channels: 3, background: '#3B5BA5' } })
    this.cover = await picture.jpeg().toBuffer()
    this.server.listen(0, '127.0.0.1')
    await once(this.server, 'listening')
    this.address = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`
  }

  async stop() {
    this.server.closeAllConnections()
    this.server.close()
    await once(this.server, 'close')
  }

  private respond(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(request.url ?? '/', this.address)
    this.requestedPaths.push(pathname)
    if (this.broken) return void request.socket.destroy()
    if (this.silent) return
    const errorStatus = this.errorStatuses.shift()
    if (errorStatus) return void response.writeHead(errorStatus, { 'Retry-After': '0' }).end()
    if (pathname === '/search.json') {
      const searchText = ['q', 'isbn', 'title'].map(name => searchParams.get(name)).find(Boolean) ?? ''
      return void response.end(JSON.stringify({ docs: this.works[searchText] ?? [] }))
    }
    const otherResponse = this.otherResponses[pathname]
    if (typeof otherResponse === 'string') return void response.writeHead(302, { Location: otherResponse }).end()
    if (otherResponse) return void response.end(JSON.stringify(otherResponse))
    if (pathname.startsWith('/b/id/') && !pathname.includes('404')) return void response.end(this.cover)
    response.writeHead(404).end()
  }
}
