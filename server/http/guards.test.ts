/*
 * Checks which requests get Strict-Transport-Security by calling a one-page app behind the
 * middleware. A forwarded protocol of https counts only with TRUST_PROXY set to 1, while an https
 * URL is enough by itself.
 */
import { Hono } from 'hono'
import { expect, it } from 'vitest'
import { readConfig } from '../config'
import { securityHeaders } from './guards'

it.each([
  ['http://ruvo.test', 'https', '1', 'max-age=31536000'],
  ['http://ruvo.test', 'http', '1', null],
  ['http://ruvo.test', 'https', '0', null],
  ['https://ruvo.test', '', '0', 'max-age=31536000'],
])('with the URL %s, X-Forwarded-Proto "%s" and TRUST_PROXY %s, Strict-Transport-Security is %s', async (url, forwardedProtocol, trustProxy, expectedHeader) => {
  const site = new Hono().use(securityHeaders(readConfig({ TRUST_PROXY: trustProxy })))
    .get('/', () => new Response('a page'))
  // An empty protocol in the table means that the header is left out.
  const { headers } = await site.request(url, { headers: forwardedProtocol ? { 'X-Forwarded-Proto': forwardedProtocol } : {} })
  expect(headers.get('Strict-Transport-Security')).toBe(expectedHeader)
  expect(headers.get('X-Frame-Options')).toBe('SAMEORIGIN')
})
