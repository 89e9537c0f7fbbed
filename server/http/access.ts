import { createHash, randomBytes } from 'node:crypto'
import { sql } from 'drizzle-orm'
import type { Context } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { deviceLocale } from '@contract/deviceLocale'
import type { Locale } from '@contract/keys'
import type { Id } from '@contract/records'
import { ago, dayMs, minuteMs, now } from '../clock'
import type { Config } from '../config'
import { firstRow, type Db } from '../db'
import { sessions } from '../db/schema'

/** The signed-in reader who sent a request. */
export interface Reader {
  id: Id
  sessionId: Id
  /** The stored time zone, for responses that depend on the hour and requests without the reader's date. */
  timeZone: string
  /** The language that the reader has chosen, or else that of the requesting device. */
  locale: Locale | null
}

export const loginSessionMs = 90 * dayMs
const cookieName = 'ruvo_session'
const maxLabelLength = 500

export const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')
export const newToken = () => randomBytes(32).toString('base64url')

export const isNative = (http: Context) => http.req.header('X-Ruvo-Client') === 'native'

function findToken(http: Context): string | undefined {
  const [, bearerToken] = /^Bearer (.+)$/i.exec(http.req.header('Authorization') ?? '') ?? []
  if (bearerToken !== undefined || isNative(http)) return bearerToken
  return getCookie(http, cookieName)
}

export async function findReader(db: Db, http: Context): Promise<Reader | null> {
  const token = findToken(http)
  if (!token) return null
  const session = await firstRow<Omit<Reader, 'locale'> & StoredLocales & { needsUpdate: boolean }>(db, sql`
    select users.id, sessions.id as "sessionId", time_zone as "timeZone",
      reader_settings.locale as "chosenLocale", device_locale as "lastDeviceLocale",
      last_seen_at < ${ago(minuteMs).toISOString()} as "needsUpdate"
    from sessions join users on users.id = sessions.user_id
      left join reader_settings on reader_settings.user_id = users.id
    where token_hash = ${hashToken(token)} and last_seen_at > ${ago(loginSessionMs).toISOString()}
      and blocked_at is null and erasure_at is null`)
  if (!session) return null
  const { needsUpdate, chosenLocale, lastDeviceLocale, ...reader } = session
  if (needsUpdate) await db.update(sessions).set({ lastSeenAt: now() }).where(sql`sessions.id = ${reader.sessionId}`)
  return { ...reader, locale: chosenLocale ?? requestLocale(http, lastDeviceLocale) }
}

interface StoredLocales {
  chosenLocale: Locale | null
  lastDeviceLocale: Locale | null
}

/** Returns the language of the requesting device, or null if Ruvo doesn't support it. */
export function requestLocale(http: Context, localeWithoutHeader: Locale | null = null): Locale | null {
  const languages = http.req.header('Accept-Language')
  return languages === undefined ? localeWithoutHeader : deviceLocale(languages.split(',')) ?? null
}

/** Starts a sign-in session. Phone apps receive the token; browsers get a cookie that scripts can't read. */
export async function startLoginSession(
  db: Db, config: Config, http: Context, userId: Id,
): Promise<{ token?: string }> {
  const token = newToken()
  const userAgent = http.req.header('User-Agent') ?? ''
  const label = userAgent.slice(0, maxLabelLength)
  await db.insert(sessions).values({ userId, tokenHash: hashToken(token), label, lastSeenAt: now() })
  if (isNative(http)) return { token }

  setSessionCookie(config, http, token)
  return {}
}

function setSessionCookie(config: Config, http: Context, token: string) {
  setCookie(http, cookieName, token, { ...cookieOptions(config, http), maxAge: loginSessionMs / 1000 })
}

/** Extends the cookie, since a session only expires if it isn't used. */
export function renewCookie(config: Config, http: Context) {
  const token = getCookie(http, cookieName)
  if (token && token === findToken(http)) setSessionCookie(config, http, token)
}

export function clearCookie(config: Config, http: Context) {
  if (getCookie(http, cookieName) !== undefined) deleteCookie(http, cookieName, cookieOptions(config, http))
}

/** Browsers only set or clear a cookie in cross-site requests if it is `secure` and has `sameSite: None`. */
function cookieOptions(config: Config, http: Context) {
  const isCrossSite = http.req.header('Sec-Fetch-Site') === 'cross-site'
  return {
    httpOnly: true,
    path: '/',
    sameSite: isCrossSite ? 'None' : 'Lax',
    secure: isCrossSite || isSecure(config, http),
  } as const
}

/** Whether the reader connects over HTTPS, directly or to a trusted proxy. */
export function isSecure(config: Config, http: Context): boolean {
  const forwarded = config.trustProxy ? http.req.header('X-Forwarded-Proto') : undefined
  return (forwarded ?? new URL(http.req.url).protocol).startsWith('https')
}
