/*
 * Counts calls in fixed time windows, with one database row per limit, caller and window.
 * Counting, refunding and resetting derive the same key and window start, so they meet in one row
 * unless a new window has begun in between. A new window starts with a new row, and old rows stay
 * until deleteOldCallCounts removes them.
 */
import { sql } from 'drizzle-orm'
import { ago, dayMs, now } from '../clock'
import type { Config, RateLimit } from '../config'
import { firstRow, type Db } from '../db'
import { ApiError } from './errors'

interface LimitServices { db: Db, config: Config }

const counterKey = (limit: RateLimit, caller: string) => `${limit} ${caller}`

function windowStart(windowMs: number): string {
  // Rounds down to a multiple of the window length, so that servers agree on it: with 60,000 ms,
  // 12:34:56 becomes 12:34:00.
  const windowNumber = Math.floor(now().getTime() / windowMs)
  return new Date(windowNumber * windowMs).toISOString()
}

/** Counts a request in the database, which several servers may share, and returns whether it is allowed. */
export async function consumeRateLimit(
  { db, config }: LimitServices, limit: RateLimit, caller: string,
): Promise<boolean> {
  const { calls: maxCalls, windowMs } = config.rateLimits[limit]
  const counter = await firstRow<{ calls: number }>(db, sql`
    insert into call_counts (key, "window", calls) values (${counterKey(limit, caller)}, ${windowStart(windowMs)}, 1)
    on conflict (key, "window") do update set calls = call_counts.calls + 1 returning calls`)
  // The count includes this request, so the one that reaches the maximum still passes.
  return (counter?.calls ?? 0) <= maxCalls
}

export async function enforceRateLimit(services: LimitServices, limit: RateLimit, caller: string) {
  if (!await consumeRateLimit(services, limit, caller)) throw new ApiError('rate_limited')
}

/** Subtracts requests from the count. Rejected requests don't count, so each refund makes room for new ones. */
export async function refundCalls({ db, config }: LimitServices, limit: RateLimit, caller: string, count = 1) {
  // The count is capped before the subtraction: with a maximum of 10 and 14 calls, refunding 1
  // leaves 9.
  const { calls: maxCalls, windowMs } = config.rateLimits[limit]
  await db.execute(sql`
    update call_counts set calls = greatest(0, least(calls, ${maxCalls}) - ${count})
    where key = ${counterKey(limit, caller)} and "window" = ${windowStart(windowMs)}`)
}

/** Resets the count and returns its previous value. */
export async function resetRateLimit({ db, config }: LimitServices, limit: RateLimit, caller: string): Promise<number> {
  const { windowMs } = config.rateLimits[limit]
  const deletedCounter = await firstRow<{ calls: number }>(db, sql`
    delete from call_counts
    where key = ${counterKey(limit, caller)} and "window" = ${windowStart(windowMs)} returning calls`)
  return deletedCounter?.calls ?? 0
}

/**
 * A longer window would lose its counter while still in use.
 */
const longestWindowMs = dayMs

export async function deleteOldCallCounts({ db }: { db: Db }) {
  await db.execute(sql`delete from call_counts where "window" < ${ago(longestWindowMs).toISOString()}`)
}
