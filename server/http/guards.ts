import { isIP, isIPv6 } from 'node:net'
import { getConnInfo } from '@hono/node-server/conninfo'
import type { Context, MiddlewareHandler } from 'hono'
import type { Config } from '../config'
import { isSecure } from './access'
import { ApiError } from './errors'

/** The caller's network address; behind a proxy the last one that it added to the list. */
export function clientAddress(config: Config, http: Context): string {
  const forwardedAddress = config.trustProxy && http.req.header('X-Forwarded-For')?.split(',').at(-1)?.trim()
  // A test calls the app without a connection.
  const connectionAddress = http.env?.incoming ? getConnInfo(http).remote.address : undefined
  // Whoever listens for IPv6 as well gets the older addresses in this form.
  return (forwardedAddress || connectionAddress || '').replace(/^::ffff:(?=\d+\.)/i, '')
}

/** Whom a limit counts: with IPv6 every connection has more addresses than anybody could count, all in one network. */
export function networkOf(address: string): string {
  if (!isIPv6(address) || address.includes('.')) return address
  const [groupsBefore = [], groupsAfter = []] = address.split('::').map(part => part.split(':').filter(Boolean))
  const zeroGroups = Array<string>(8 - groupsBefore.length - groupsAfter.length).fill('0')
  return [...groupsBefore, ...zeroGroups, ...groupsAfter].slice(0, 4).join(':')
}

/** Who may have a network: with IPv6 whoever pays for one line or server gets up to 65,536 of them. */
export const customerNetwork = (network: string) => network.split(':').slice(0, 3).join(':')

export function enforceDenyList(config: Config): MiddlewareHandler {
  return async (http, next) => {
    const address = clientAddress(config, http)
    const ipVersion = isIP(address)
    if (ipVersion && config.denyList.check(address, ipVersion === 6 ? 'ipv6' : 'ipv4')) throw new ApiError('blocked')
    await next()
  }
}

export const isSafeMethod = (method: string) => ['GET', 'HEAD', 'OPTIONS'].includes(method)

/** No form or image of another site can set this header. `signed` are the paths that ask for a token instead. */
export function csrfProtection(exemptPaths: readonly string[]): MiddlewareHandler {
  return async (http, next) => {
    const { method, path } = http.req
    if (!isSafeMethod(method) && !exemptPaths.includes(path) && http.req.header('X-Ruvo') !== '1') throw new ApiError('csrf')
    await next()
  }
}

/** Pages on the configured origin may call with their cookie, the phone app without one, others not at all. */
export function cors(config: Config): MiddlewareHandler {
  return async (http, next) => {
    const origin = http.req.header('Origin')
    const isWebOrigin = origin === config.webOrigin
    const isAllowed = origin !== undefined && (isWebOrigin || config.nativeOrigins.includes(origin))
    if (isAllowed) {
      http.header('Access-Control-Allow-Origin', origin)
      if (isWebOrigin) http.header('Access-Control-Allow-Credentials', 'true')
    }
    http.header('Vary', 'Origin', { append: true })
    if (http.req.method === 'OPTIONS') {
      if (isAllowed) {
        http.header('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE')
        http.header('Access-Control-Allow-Headers', 'X-Ruvo, X-Ruvo-Client, Authorization, Content-Type, Accept')
        http.header('Access-Control-Max-Age', '86400')
      }
      return http.body(null, 204)
    }
    await next()
  }
}

/** What keeps every answer, page or file to ourselves: other sites may neither frame it nor learn its address. */
export function securityHeaders(config: Config): MiddlewareHandler {
  return async (http, next) => {
    await next()
    http.res.headers.set('X-Frame-Options', 'SAMEORIGIN')
    http.res.headers.set('Referrer-Policy', 'same-origin')
    if (isSecure(config, http)) http.res.headers.set('Strict-Transport-Security', 'max-age=31536000')
  }
}
