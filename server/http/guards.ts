import { isIP, isIPv6 } from 'node:net'
import { getConnInfo } from '@hono/node-server/conninfo'
import type { Context, MiddlewareHandler } from 'hono'
import type { Config } from '../config'
import { isSecure } from './access'
import { ApiError } from './errors'

/** The client's IP address. A trusted proxy appends it to X-Forwarded-For; earlier entries can be forged. */
export function clientAddress(config: Config, http: Context): string {
  const forwardedAddress = config.trustProxy && http.req.header('X-Forwarded-For')?.split(',').at(-1)?.trim()
  // Tests send requests without a connection.
  const connectionAddress = http.env?.incoming ? getConnInfo(http).remote.address : undefined
  // Servers that also listen on IPv6 see IPv4 addresses as ::ffff:192.0.2.1.
  return (forwardedAddress || connectionAddress || '').replace(/^::ffff:(?=\d+\.)/i, '')
}

/** The address for rate limits. With IPv6, this is its /64 network, since each connection has countless addresses. */
export function networkOf(address: string): string {
  if (!isIPv6(address) || address.includes('.')) return address
  // `::` stands for all groups of zeros that are missing from the eight groups of an address.
  const [groupsBefore = [], groupsAfter = []] = address.split('::').map(part => part.split(':').filter(Boolean))
  const omittedGroups = Array<string>(8 - groupsBefore.length - groupsAfter.length).fill('0')
  const allGroups = [...groupsBefore, ...omittedGroups, ...groupsAfter]
  return allGroups.slice(0, 4).join(':')
}

/** The /48 network of an IPv6 customer, who can get up to 65,536 of the /64 networks above. */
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

/**
 * Requires a header that other sites' forms can't send. Requests that only read don't need it, and exempt paths check a
 * token instead.
 */
export function csrfProtection(exemptPaths: readonly string[]): MiddlewareHandler {
  return async (http, next) => {
    const { method, path } = http.req
    const needsHeader = !isSafeMethod(method) && !exemptPaths.includes(path)
    if (needsHeader && http.req.header('X-Ruvo') !== '1') throw new ApiError('csrf')
    await next()
  }
}

/** Allows cross-origin requests from WEB_ORIGIN with cookies, and from the phone apps without them. */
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
    const isPreflight = http.req.method === 'OPTIONS'
    if (!isPreflight) return next()
    if (isAllowed) {
      http.header('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE')
      http.header('Access-Control-Allow-Headers', 'X-Ruvo, X-Ruvo-Client, Authorization, Content-Type, Accept')
      http.header('Access-Control-Max-Age', '86400')
    }
    return http.body(null, 204)
  }
}

/** Keeps other sites from framing Ruvo and from seeing its URLs, and browsers from going back to plain HTTP. */
export function securityHeaders(config: Config): MiddlewareHandler {
  return async (http, next) => {
    await next()
    http.res.headers.set('X-Frame-Options', 'SAMEORIGIN')
    http.res.headers.set('Referrer-Policy', 'same-origin')
    if (isSecure(config, http)) http.res.headers.set('Strict-Transport-Security', 'max-age=31536000')
  }
}
