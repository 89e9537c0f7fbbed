import { BlockList, isIP } from 'node:net'
import { z } from 'zod'
import { hour, minute, dayLength } from './clock'

/** How many calls in how long a time. `RATE_LIMITS=signUp:100,remoteSearch:20` changes the first figure. */
const defaultRateLimits = {
  /**
   * By address, by account from all networks that one customer may have, and from all addresses: so many that no
   * stranger can lock a reader out.
   */
  wrongPassword: { calls: 10, window: 15 * minute },
  wrongPasswordNearby: { calls: 30, window: 15 * minute },
  wrongPasswordAnywhere: { calls: 100, window: 15 * minute },
  signUp: { calls: 10, window: hour },
  resetByEmail: { calls: 5, window: hour },
  resetByAddress: { calls: 20, window: hour },
  usernameCheck: { calls: 60, window: minute },
  peopleSearch: { calls: 60, window: minute },
  remoteSearch: { calls: 30, window: minute },
  contacts: { calls: 10, window: hour },
  publicCase: { calls: 120, window: minute },
  feedback: { calls: 20, window: dayLength },
  calls: { calls: 600, window: minute },
}

export type RateLimit = keyof typeof defaultRateLimits
type RateLimits = Record<RateLimit, { calls: number, window: number }>

const commaSeparated = z.string().transform(value => value.split(',').map(word => word.trim()).filter(Boolean))
const httpUrl = z.url({ protocol: /^https?$/ })
const optionalHttpUrl = z.union([z.literal(''), httpUrl]).transform(value => value.replace(/\/+$/, ''))

/** Every setting is an environment variable and may be left out. */
const environmentVariables = z.object({
  PORT: z.coerce.number().int().min(0).max(65535).default(3000),
  HOST: z.string().default('127.0.0.1'),
  DATA_DIR: z.string().default('data'),
  /** postgres://... of a PostgreSQL server; without it the data stand in DATA_DIR. */
  DATABASE_URL: z.url({ protocol: /^postgres(ql)?$/ }).optional(),
  /** The address at which readers open Ruvo; links in mails begin with it. */
  WEB_ORIGIN: httpUrl.transform(value => new URL(value).origin).optional(),
  /** Whether a reverse proxy stands in front, whose word about the caller's address holds. */
  TRUST_PROXY: z.stringbool({ error: 'it is 1 or 0' }).default(false),
  /** smtp://user:password@host:port; without it mails become files in DATA_DIR/outbox. */
  SMTP_URL: z.url({ protocol: /^smtps?$/ }).optional(),
  /** Who writes; by itself `ruvo` at the host of WEB_ORIGIN, since many servers refuse a sender from nowhere. */
  MAIL_FROM: z.string().optional(),
  /** The outside book catalogue and its covers; empty switches it off. */
  CATALOGUE_URL: optionalHttpUrl.default('https://openlibrary.org'),
  CATALOGUE_COVERS_URL: optionalHttpUrl.default('https://covers.openlibrary.org'),
  /** Other hosts, with their subdomains, that the covers' address may send us on to. */
  CATALOGUE_COVER_HOSTS: commaSeparated.default(['archive.org']),
  /** Where the catalogue's operators can write to. Whom they can reach may ask more often. */
  CATALOGUE_CONTACT: z.string().regex(/^[\x20-\x7E]*$/).default(''),
  /** Network addresses that get no answer but a refusal: 203.0.113.7, 198.51.100.0/24 */
  DENY_LIST: commaSeparated.default([]),
  /** The origins of the phone app's web view. */
  NATIVE_ORIGINS: commaSeparated.default(['capacitor://localhost', 'https://localhost']),
  RATE_LIMITS: commaSeparated.default([]),
})

export interface Config {
  port: number
  host: string
  dataDir: string
  databaseUrl?: string
  /** Known once the server listens, unless it is set. */
  webOrigin: string
  trustProxy: boolean
  smtpUrl?: string
  mailFrom: string
  catalogueUrl: string
  catalogueCoversUrl: string
  catalogueCoverHosts: string[]
  catalogueContact: string
  /** Milliseconds from one question to the next. */
  cataloguePauseMs: number
  denyList: BlockList
  nativeOrigins: string[]
  rateLimits: RateLimits
}

export function readConfig(environment: Record<string, string | undefined>): Config {
  // A variable set to nothing counts as left out, but for the catalogue, which it switches off.
  const variables = Object.entries(environment).filter(([name, value]) => value !== '' || name.startsWith('CATALOGUE_'))
  const result = environmentVariables.safeParse(Object.fromEntries(variables))
  if (!result.success) {
    const issue = result.error.issues[0]
    throw new Error(`The setting ${issue?.path.join('.')} is not valid: ${issue?.message}.`)
  }
  const settings = result.data
  return {
    port: settings.PORT,
    host: settings.HOST,
    dataDir: settings.DATA_DIR,
    databaseUrl: settings.DATABASE_URL,
    webOrigin: settings.WEB_ORIGIN ?? '',
    trustProxy: settings.TRUST_PROXY,
    smtpUrl: settings.SMTP_URL,
    mailFrom: settings.MAIL_FROM ?? `Ruvo <ruvo@${new URL(settings.WEB_ORIGIN ?? 'http://localhost').hostname}>`,
    catalogueUrl: settings.CATALOGUE_URL,
    catalogueCoversUrl: settings.CATALOGUE_COVERS_URL,
    catalogueCoverHosts: settings.CATALOGUE_COVER_HOSTS,
    catalogueContact: settings.CATALOGUE_CONTACT,
    cataloguePauseMs: 1000 / (settings.CATALOGUE_CONTACT ? 3 : 1),
    denyList: parseDenyList(settings.DENY_LIST),
    nativeOrigins: settings.NATIVE_ORIGINS,
    rateLimits: parseRateLimits(settings.RATE_LIMITS),
  }
}

function parseDenyList(entries: string[]): BlockList {
  const list = new BlockList()
  for (const entry of entries) {
    const [network = '', prefixLength] = entry.split('/')
    const family = isIP(network) === 6 ? 'ipv6' : 'ipv4'
    try {
      if (prefixLength === undefined) list.addAddress(network, family)
      // Nothing counts as the number 0, which would turn everybody away.
      else list.addSubnet(network, Number(prefixLength || NaN), family)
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
    if (!(name in limits) || !/^\d+$/.test(calls)) {
      throw new Error(`The setting RATE_LIMITS is not valid: ${entry}. Names: ${Object.keys(limits).join(', ')}.`)
    }
    limits[name as RateLimit] = { ...limits[name as RateLimit], calls: Number(calls) }
  }
  return limits
}
