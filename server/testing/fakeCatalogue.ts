import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach } from 'vitest'

/**
 * Starts a fake book catalogue for the tests of a file. Each test sets its responses. All covers exist, except number
 * 404.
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
  /** The paths of all requests, in their order. */
  requestedPaths: string[] = []
  /** Results of `/search.json`, by the `q`, `isbn` or `title` of the request. */
  works: Record<string, object[]> = {}
  /** Responses of other paths: a record, or the URL of a redirect. */
  otherResponses: Record<string, object | string> = {}
  /** Error statuses of the next requests, one for each. */
  errorStatuses: number[] = []
  /** Closes the connection without a response. */
  broken = false
  /** Never responds and keeps the connection open. */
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
