/*
 * Sends raw text over TCP to a running server, which lets malformed requests through that an HTTP
 * client wouldn't send. Whether the listener, the parser or the expectation handler answers, the
 * response needs the right status and the header exactly once.
 */
import { once } from 'node:events'
import { connect, type AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { getRequestListener } from '@hono/node-server'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createHttpServer } from './listener'

const server = createHttpServer(getRequestListener(() => new Response('a page')))

// Port 0 makes the system choose a free port.
beforeAll(() => once(server.listen(0, '127.0.0.1'), 'listening'))
afterAll(() => { server.close() })

it.each([
  ['GET / HTTP/1.1\r\nHost: ruvo.test', 200],
  ['GET / HTTP/1.1', 400],
  ['GET //%2e%2e/\\ HTTP/1.1\r\nHost: ruvo.test', 400],
  ['Good evening', 400],
  [`GET / HTTP/1.1\r\nHost: ruvo.test\r\nX-Long: ${'x'.repeat(20_000)}`, 431],
  ['GET / HTTP/1.1\r\nHost: ruvo.test\r\nExpect: a-miracle', 417],
])('sets nosniff in the response to %.40j', async (request, status) => {
  const socket = connect((server.address() as AddressInfo).port, '127.0.0.1')
  // Closing the connection ends the stream, so reading it doesn't wait for the keep-alive timeout.
  socket.write(`${request}\r\nConnection: close\r\n\r\n`)
  const response = await text(socket)
  expect(response).toMatch(new RegExp(`^HTTP/1\\.1 ${status} `))
  expect(response.match(/^X-Content-Type-Options: nosniff\r$/gim)).toHaveLength(1)
})
