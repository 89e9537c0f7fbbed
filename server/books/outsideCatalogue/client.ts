import { sql } from 'drizzle-orm'
import type { z } from 'zod'
import { isEnding } from '../../background'
import { ago, minute, now } from '../../clock'
import type { Config } from '../../config'
import { firstRow, type Db } from '../../db'

export interface Asking {
  db: Db
  config: Config
}

/** The outside catalogue does not answer, or has not answered a moment ago. */
export class OutsideAway extends Error {}

const longestWait = 5000
const awayFor = 10 * minute
/** Where servers tell each other that it is away. */
const awayMark = 'outside catalogue away'

export const isConfigured = ({ config }: Asking) => config.catalogueUrl !== ''

export async function isAway(db: Db): Promise<boolean> {
  return Boolean(await firstRow(db, sql`
    select from job_runs where name = ${awayMark} and ran_at > ${ago(awayFor).toISOString()}`))
}

async function markAway(db: Db) {
  await db.execute(sql`
    insert into job_runs (name, ran_at) values (${awayMark}, ${now().toISOString()})
    on conflict (name) do update set ran_at = excluded.ran_at`)
}

/** For those who have waited and want to know whether it is back. */
export async function forgetAway(db: Db) {
  await db.execute(sql`delete from job_runs where name = ${awayMark}`)
}

/** One question to the outside catalogue. Once it has failed to answer, nobody asks or waits for ten minutes. */
export async function ask<T>(asking: Asking, path: string, answer: z.ZodType<T>, query: Record<string, string> = {}) {
  const { db, config } = asking
  // A server that ends has no time for answers; the next start asks again.
  if (!isConfigured(asking) || isEnding() || await isAway(db)) throw new OutsideAway()
  try {
    const response = await fetch(`${config.catalogueUrl}${path}?${new URLSearchParams(query)}`, {
      headers: { Accept: 'application/json', 'User-Agent': userAgent(config) },
      signal: AbortSignal.timeout(longestWait),
    })
    // It has no such record, or can't read the question; that says nothing of the next one.
    if (response.status >= 400 && response.status < 429) return null
    if (!response.ok) throw new Error(`Status ${response.status}`)
    return answer.parse(await response.json())
  } catch {
    await markAway(db)
    throw new OutsideAway()
  }
}

/** The catalogue asks its callers to say who they are. */
export const userAgent = ({ webOrigin }: Config) => `Ruvo (${webOrigin})`
