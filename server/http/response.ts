/*
 * Turns a handler's result into a response: a finished one passes unchanged, an empty result
 * becomes status 204, and a record becomes JSON text. Text is compressed if the client accepts
 * gzip and it is long enough. Headers go to the context first, since http.body builds the response
 * with them.
 */
import { promisify } from 'node:util'
import { constants, gzip } from 'node:zlib'
import type { Context } from 'hono'
import { JsonText } from '../db'
import type { HandlerResult } from './routes'

const compress = promisify(gzip)
// Shorter responses fit into one network packet anyway.
const minCompressedLength = 1400

export async function toResponse(http: Context, result: HandlerResult): Promise<Response> {
  if (result instanceof Response) return result
  if (result === undefined || result === null) return http.body(null, 204)

  // JsonText already holds JSON, which stringify would encode a second time.
  return sendText(http, result instanceof JsonText ? result.text : JSON.stringify(result), 'application/json')
}

export async function sendText(http: Context, text: string, type: string): Promise<Response> {
  http.header('Content-Type', `${type}; charset=utf-8`)
  http.header('Cache-Control', 'no-store')
  http.header('Vary', 'Accept-Encoding', { append: true })
  const acceptsGzip = /\bgzip\b/.test(http.req.header('Accept-Encoding') ?? '')
  if (!acceptsGzip || text.length < minCompressedLength) return http.body(text)

  http.header('Content-Encoding', 'gzip')
  // Fast compression matters more than the smallest result, since lists can have thousands of books.
  return http.body(new Uint8Array(await compress(text, { level: constants.Z_BEST_SPEED })))
}
