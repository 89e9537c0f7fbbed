import { sql } from 'drizzle-orm'
import { ago, dayLength, now } from '../clock'
import type { Config, RateLimit } from '../config'
import { firstRow, type Db } from '../db'
import { ApiError } from './errors'

interface Counter { db: Db, config: Config }

const windowOf = (length: number) => new Date(Math.floor(now().getTime() / length) * length).toISOString()

/** Counts a call in the database, where every server sees it, and tells whether it is still within its limit. */
export async function consumeRateLimit({ db, config }: Counter, limit: RateLimit, who: string): Promise<boolean> {
  const { calls, window } = config.rateLimits[limit]
  const counted = await firstRow<{ calls: number }>(db, sql`
    insert into call_counts (key, "window", calls) values (${`${limit} ${who}`}, ${windowOf(window)}, 1)
    on conflict (key, "window") do update set calls = call_counts.calls + 1 returning calls`)
  return (counted?.calls ?? 0) <= calls
}

export async function enforceRateLimit(counter: Counter, limit: RateLimit, who: string) {
  if (!await consumeRateLimit(counter, limit, who)) throw new ApiError('rate_limited')
}

/** Takes counted calls back. Those beyond the limit were refused, and count for nothing. */
export async function refundCalls({ db, config }: Counter, limit: RateLimit, who: string, count = 1) {
  const { calls, window } = config.rateLimits[limit]
  await db.execute(sql`
    update call_counts set calls = greatest(0, least(calls, ${calls}) - ${count})
    where key = ${`${limit} ${who}`} and "window" = ${windowOf(window)}`)
}

/** Begins to count anew, and tells how many calls there have been. */
export async function resetRateLimit({ db, config }: Counter, limit: RateLimit, who: string): Promise<number> {
  const past = await firstRow<{ calls: number }>(db, sql`
    delete from call_counts
    where key = ${`${limit} ${who}`} and "window" = ${windowOf(config.rateLimits[limit].window)} returning calls`)
  return past?.calls ?? 0
}

const longestWindow = dayLength

export async function deleteOldCallCounts({ db }: { db: Db }) {
  await db.execute(sql`delete from call_counts where "window" < ${ago(longestWindow).toISOString()}`)
}
