import { sql } from 'drizzle-orm'
import type { z } from 'zod'
import { isShuttingDown, shutdownSignal } from '../../background'
import { ago, minute, now } from '../../clock'
import type { Config } from '../../config'
import { firstRow, type Db } from '../../db'
import { rejectWaitingRequests, pauseRequests, waitForRequestSlot } from './requestQueue'

export interface CatalogueContext {
  db: Db
  config: Config
  /** A reader waits for the answer, and not for long. */
  isAwaited?: boolean
  /** A reader hopes for the answer, which may also come later: it has as much time as all others. */
  hasPriority?: boolean
  /** The reader wants to know whether it is back. */
  ignoresOutage?: boolean
}

/** The outside catalogue has not answered, or could not be asked in time. */
export class CatalogueUnavailable extends Error {}

/** The longest wait of a reader, for the turn and the answer, and that of everybody else for the answer alone. */
const [readerTimeoutMs, requestTimeoutMs] = [5000, 20_000]
/** So long it may say that it gets too many calls; after that it counts as away. */
const maxRefusalMs = minute
const outageMs = minute
/** Where servers tell each other that it is away. */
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

/** For those who have waited and want to know whether it is back. */
export async function forgetAway(db: Db) {
  await db.execute(sql`delete from job_runs where name = ${outageJobName}`)
}

/**
 * One question to the outside catalogue. Once it has failed to answer a reader, nobody asks or waits for a minute, but
 * for those who insist. What is asked in the background says nothing about readers.
 */
export async function fetchFromCatalogue<T>(
  context: CatalogueContext, path: string, schema: z.ZodType<T>, query: Record<string, string> = {},
) {
  const { db, config, isAwaited, ignoresOutage } = context
  // A server that ends has no time for answers; the next start asks again.
  if (!isCatalogueConfigured(context) || isShuttingDown()) throw new CatalogueUnavailable()
  if (!ignoresOutage && await hasOutage(db)) throw new CatalogueUnavailable()
  const signal = isAwaited ? AbortSignal.timeout(readerTimeoutMs) : shutdownSignal
  const address = `${config.catalogueUrl}${path}?${new URLSearchParams(query)}`
  let firstRefusedAt: Date | undefined
  for (;;) {
    const isRetry = firstRefusedAt !== undefined
    await waitForRequestSlot(context, signal, isRetry).catch(() => { throw new CatalogueUnavailable() })
    if (isShuttingDown()) throw new CatalogueUnavailable()
    const startedAt = performance.now()
    const timeout = startTimeout(signal)
    try {
      const response = await fetch(address, {
        headers: { Accept: 'application/json', 'User-Agent': userAgent(config) },
        signal: timeout.signal,
      })
      if (response.status === tooManyRequests) {
        await response.body?.cancel()
        await pauseRequests(db, retryAfterMs(response))
        firstRefusedAt ??= now()
        if (firstRefusedAt > ago(maxRefusalMs)) continue
        rejectWaitingRequests()
        throw new CatalogueUnavailable()
      }
      // It has no such record, or can't read the question; that says nothing of the next one.
      if (response.status >= 400 && response.status < 500) return null
      if (!response.ok) throw new Error(`Status ${response.status}`)
      return schema.parse(await response.json())
    } catch {
      // Who has waited for a turn for long leaves it no time to answer.
      const hadTime = !signal.aborted || performance.now() - startedAt > readerTimeoutMs / 2
      if (isAwaited && hadTime) await recordOutage(db)
      throw new CatalogueUnavailable()
    } finally {
      timeout.clear()
    }
  }
}

/** Ends with the signal of who asks, or in time: Node.js 20 forgets a time that only `AbortSignal.any` holds. */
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

/** It says for how many seconds it wants no questions, if anything. */
function retryAfterMs(response: Response): number {
  const seconds = Number(response.headers.get('retry-after') ?? NaN)
  const isValid = seconds >= 0
  return Math.min(isValid ? seconds * 1000 : 5000, minute)
}

/** The catalogue asks its callers to say who they are, and answers more questions to those it can write to. */
export const userAgent = ({ webOrigin, catalogueContact }: Config) => `Ruvo (${catalogueContact || webOrigin})`
