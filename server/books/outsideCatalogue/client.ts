import { sql } from 'drizzle-orm'
import type { z } from 'zod'
import { isShuttingDown, shutdownSignal } from '../../background'
import { ago, minuteMs, now } from '../../clock'
import type { Config } from '../../config'
import { firstRow, type Db } from '../../db'
import { rejectWaitingRequests, pauseRequests, waitForRequestSlot } from './requestQueue'

export interface CatalogueContext {
  db: Db
  config: Config
  /** Whether a reader is waiting for the response. The request then has priority and a short timeout. */
  isAwaited?: boolean
  /** Whether the request has priority, but no short timeout, since the response is still useful later. */
  hasPriority?: boolean
  /** Whether to send the request even during a recorded outage, because the reader is trying again. */
  ignoresOutage?: boolean
}

/** The outside catalogue has failed to respond, or the request couldn't be sent in time. */
export class CatalogueUnavailable extends Error {}

/** The timeout for readers includes the wait in the queue. The general one only starts when the request is sent. */
const [readerTimeoutMs, requestTimeoutMs] = [5000, 20_000]
/** Requests are retried for this long if the rate limit is exceeded. Then the catalogue counts as unavailable. */
const maxRateLimitedMs = minuteMs
const outageMs = minuteMs
/** The row of `job_runs` that tells all servers about an outage. */
const outageJobName = 'outside catalogue away'

export const isCatalogueConfigured = ({ config }: CatalogueContext) => config.catalogueUrl !== ''

export async function hasOutage(db: Db): Promise<boolean> {
  return Boolean(await firstRow(db, sql`
    select from job_runs where name = ${outageJobName} and ran_at > ${ago(outageMs).toISOString()}`))
}

async function recordOutage(db: Db) {
  await db.execute(sql`
    insert into job_runs (name, ran_at) values (${outageJobName}, ${now().toISOString()})
    on conflict (name) do update set ran_at = excluded.ran_at`)
}

/** Allows requests again before the recorded outage has expired. */
export async function clearOutage(db: Db) {
  await db.execute(sql`delete from job_runs where name = ${outageJobName}`)
}

/**
 * Sends a request to the outside catalogue. Returns null if it rejects the request or has no such record. A failed
 * request of a waiting reader records an outage: for a minute, only requests with `ignoresOutage` are then sent.
 */
export async function fetchFromCatalogue<T>(
  context: CatalogueContext, path: string, schema: z.ZodType<T>, query: Record<string, string> = {},
) {
  const { db, config, ignoresOutage } = context
  // During a shutdown, there is no time for requests. Lookups are repeated later.
  if (!isCatalogueConfigured(context) || isShuttingDown()) throw new CatalogueUnavailable()
  if (!ignoresOutage && await hasOutage(db)) throw new CatalogueUnavailable()
  return requestWithRetries(context, `${config.catalogueUrl}${path}?${new URLSearchParams(query)}`, schema)
}

async function requestWithRetries<T>(context: CatalogueContext, address: string, schema: z.ZodType<T>) {
  const signal = context.isAwaited ? AbortSignal.timeout(readerTimeoutMs) : shutdownSignal
  let rateLimitedSince: Date | undefined
  for (;;) {
    const isRetry = rateLimitedSince !== undefined
    await waitForRequestSlot(context, signal, isRetry).catch(() => { throw new CatalogueUnavailable() })
    if (isShuttingDown()) throw new CatalogueUnavailable()
    const sentAtMs = performance.now()
    const result = await sendRequest(context, address, schema, signal)
      .catch(() => failAsUnavailable(context, signal, sentAtMs))
    if (result !== 'rateLimited') return result.record
    rateLimitedSince ??= now()
    const mustGiveUp = rateLimitedSince <= ago(maxRateLimitedMs)
    if (mustGiveUp) {
      rejectWaitingRequests()
      return failAsUnavailable(context, signal, sentAtMs)
    }
  }
}

/** Records an outage if a reader was waiting, unless the request timed out because it was in the queue for too long. */
async function failAsUnavailable(context: CatalogueContext, signal: AbortSignal, sentAtMs: number): Promise<never> {
  const hadEnoughTime = !signal.aborted || performance.now() - sentAtMs > readerTimeoutMs / 2
  if (context.isAwaited && hadEnoughTime) await recordOutage(context.db)
  throw new CatalogueUnavailable()
}

async function sendRequest<T>(
  { db, config }: CatalogueContext, address: string, schema: z.ZodType<T>, signal: AbortSignal,
): Promise<{ record: T | null } | 'rateLimited'> {
  const timeout = startTimeout(signal)
  try {
    const headers = { Accept: 'application/json', 'User-Agent': userAgent(config) }
    const response = await fetch(address, { headers, signal: timeout.signal })
    if (response.status === tooManyRequests) {
      await response.body?.cancel()
      await pauseRequests(db, retryAfterMs(response))
      return 'rateLimited'
    }
    // The request is invalid or the record doesn't exist. This doesn't count as an outage.
    if (response.status >= 400 && response.status < 500) return { record: null }
    if (!response.ok) throw new Error(`Status ${response.status}`)
    return { record: schema.parse(await response.json()) }
  } finally {
    timeout.clear()
  }
}

/** Aborts with the caller's signal or after a timeout. `AbortSignal.any` could lose the timeout in Node.js 20. */
function startTimeout(callerSignal: AbortSignal) {
  const controller = new AbortController()
  const abort = () => controller.abort()
  const timer = setTimeout(abort, requestTimeoutMs)
  callerSignal.addEventListener('abort', abort)
  return {
    signal: controller.signal,
    clear() {
      clearTimeout(timer)
      callerSignal.removeEventListener('abort', abort)
    },
  }
}

export const tooManyRequests = 429

/** Returns how long to wait before the next request: as long as the response says, or else five seconds. */
function retryAfterMs(response: Response): number {
  const seconds = Number(response.headers.get('retry-after') ?? NaN)
  const isValid = seconds >= 0
  return Math.min(isValid ? seconds * 1000 : 5000, minuteMs)
}

/** The outside catalogue wants clients to identify themselves. It allows more requests if they name a contact. */
export const userAgent = ({ webOrigin, catalogueContact }: Config) => `Ruvo (${catalogueContact || webOrigin})`
