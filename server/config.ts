import { BlockList, isIP } from 'node:net'
import { z } from 'zod'
import { hourMs, minuteMs, dayMs } from './clock'

/** The number of calls allowed per time window. `RATE_LIMITS=signUp:100,remoteSearch:20` changes these numbers. */
const defaultRateLimits = {
  /** Wrong passwords from one address, for any account. */
  wrongPassword: { calls: 10, windowMs: 15 * minuteMs },
  /** Wrong passwords for one account, from all addresses of one customer of an internet provider. */
  wrongPasswordNearby: { calls: 30, windowMs: 15 * minuteMs },
  /** Wrong passwords for one account, from anywhere. High, so that strangers can't easily lock a reader out. */
  wrongPasswordAnywhere: { calls: 100, windowMs: 15 * minuteMs },
  signUp: { calls: 10, windowMs: hourMs },
  resetByEmail: { calls: 5, windowMs: hourMs },
  resetByAddress: { calls: 20, windowMs: hourMs },
  usernameCheck: { calls: 60, windowMs: minuteMs },
  peopleSearch: { calls: 60, windowMs: minuteMs },
  remoteSearch: { calls: 30, windowMs: minuteMs },
  contacts: { calls: 10, windowMs: hourMs },
  publicCase: { calls: 120, windowMs: minuteMs },
  feedback: { calls: 20, windowMs: dayMs },
  calls: { calls: 600, windowMs: minuteMs },
}

export type RateLimit = keyof typeof defaultRateLimits
type RateLimits = Record<RateLimit, { calls: number, windowMs: number }>

const commaSeparated = z.string().transform(value => value.split(',').map(word => word.trim()).filter(Boolean))
const httpUrl = z.url({ protocol: /^https?$/ })
const optionalHttpUrl = z.union([z.literal(''), httpUrl]).transform(value => value.replace(/\/+$/, ''))

/** The settings, all of them optional. The README describes them. */
const environmentVariables = z.object({
  PORT: z.coerce.number().int().min(0).max(65535).default(3000),
  HOST: z.string().default('127.0.0.1'),
  DATA_DIR: z.string().default('data'),
  /** The URL of a PostgreSQL server. Without it, the embedded database in DATA_DIR is used. */
  DATABASE_URL: z.url({ protocol: /^postgres(ql)?$/ }).optional(),
  /** The URL at which readers open Ruvo. Links in emails start with it. */
  WEB_ORIGIN: httpUrl.transform(value => new URL(value).origin).optional(),
  /** Whether to trust the client address and protocol that a reverse proxy reports. */
  TRUST_PROXY: z.stringbool({ error: 'it is 1 or 0' }).default(false),
  /** smtp://user:password@host:port. Without it, emails are saved in DATA_DIR/outbox. */
  SMTP_URL: z.url({ protocol: /^smtps?$/ }).optional(),
  /** The sender. Defaults to `ruvo` at the host of WEB_ORIGIN, since many mail servers reject unknown domains. */
  MAIL_FROM: z.string().optional(),
  /** The outside book catalogue and its covers. An empty value turns them off. */
  CATALOGUE_URL: optionalHttpUrl.default('https://openlibrary.org'),
  CATALOGUE_COVERS_URL: optionalHttpUrl.default('https://covers.openlibrary.org'),
  /** Hosts, with their subdomains, to which cover URLs may redirect. */
  CATALOGUE_COVER_HOSTS: commaSeparated.default(['archive.org']),
  /** An email address for the catalogue's operators, who then allow more requests per second. */
  CATALOGUE_CONTACT: z.string().regex(/^[\x20-\x7E]*$/).default(''),
  /** Blocked network addresses, such as 203.0.113.7 or 198.51.100.0/24. */
  DENY_LIST: commaSeparated.default([]),
  /** The origins from which the phone apps send requests. */
  NATIVE_ORIGINS: commaSeparated.default(['capacitor://localhost', 'https://localhost']),
  RATE_LIMITS: commaSeparated.default([]),
})

export const settingNames = Object.keys(environmentVariables.shape)

export interface Config {
  port: number
  host: string
  dataDir: string
  databaseUrl?: string
  /** Empty until the server listens, unless WEB_ORIGIN is set. */
  webOrigin: string
  trustProxy: boolean
  smtpUrl?: string
  mailFrom: string
  catalogueUrl: string
  catalogueCoversUrl: string
  catalogueCoverHosts: string[]
  catalogueContact: string
  /** The pause between two requests to the catalogue. */
  cataloguePauseMs: number
  denyList: BlockList
  nativeOrigins: string[]
  rateLimits: RateLimits
}

export function readConfig(environment: Record<string, string | undefined>): Config {
  const result = environmentVariables.safeParse(withoutEmptyVariables(environment))
  if (!result.success) {
    const issue = result.error.issues[0]
    throw new Error(`The setting ${issue?.path.join('.')} is not valid: ${issue?.message}.`)
  }
  const settings = result.data
  const mailHost = new URL(settings.WEB_ORIGIN ?? 'http://localhost').hostname
  const catalogueRequestsPerSecond = settings.CATALOGUE_CONTACT ? 3 : 1
  return {
    port: settings.PORT,
    host: settings.HOST,
    dataDir: settings.DATA_DIR,
    databaseUrl: settings.DATABASE_URL,
    webOrigin: settings.WEB_ORIGIN ?? '',
    trustProxy: settings.TRUST_PROXY,
    smtpUrl: settings.SMTP_URL,
    mailFrom: settings.MAIL_FROM ?? `Ruvo <ruvo@${mailHost}>`,
    catalogueUrl: settings.CATALOGUE_URL,
    catalogueCoversUrl: settings.CATALOGUE_COVERS_URL,
    catalogueCoverHosts: settings.CATALOGUE_COVER_HOSTS,
    catalogueContact: settings.CATALOGUE_CONTACT,
    cataloguePauseMs: 1000 / catalogueRequestsPerSecond,
    denyList: parseDenyList(settings.DENY_LIST),
    nativeOrigins: settings.NATIVE_ORIGINS,
    rateLimits: parseRateLimits(settings.RATE_LIMITS),
  }
}

/** Empty variables count as missing, except those of the catalogue, since empty URLs turn it off. */
function withoutEmptyVariables(environment: Record<string, string | undefined>) {
  const mayBeEmpty = (name: string) => name.startsWith('CATALOGUE_')
  return Object.fromEntries(Object.entries(environment).filter(([name, value]) => value !== '' || mayBeEmpty(name)))
}

function parseDenyList(entries: string[]): BlockList {
  const list = new BlockList()
  for (const entry of entries) {
    const [address = '', prefixLength] = entry.split('/')
    const family = isIP(address) === 6 ? 'ipv6' : 'ipv4'
    try {
      if (prefixLength === undefined) list.addAddress(address, family)
      // Number('') is 0, and a prefix length of 0 would block everybody.
      else list.addSubnet(address, Number(prefixLength || NaN), family)
    } catch {
      throw new Error(`The setting DENY_LIST is not valid: ${entry} is no network address.`)
    }
  }
  return list
}

function parseRateLimits(entries: string[]): RateLimits {
  const limits: RateLimits = { ...defaultRateLimits }
  for (const entry of entries) {
    const [name = '', calls = ''] = entry.split(':')
    const isValid = name in limits && /^\d+$/.test(calls)
    if (!isValid) {
      throw new Error(`The setting RATE_LIMITS is not valid: ${entry}. Names: ${Object.keys(limits).join(', ')}.`)
    }
    const limit = limits[name as RateLimit]
    limits[name as RateLimit] = { ...limit, calls: Number(calls) }
  }
  return limits
}
