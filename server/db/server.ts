import { drizzle } from 'drizzle-orm/node-postgres'
import pg from 'pg'
import type { Database } from './index'

// Compiling a query costs more than these queries take.
const options = '-c TimeZone=UTC -c jit=off -c random_page_cost=1.1 -c pg_trgm.word_similarity_threshold=0.4'

/** A PostgreSQL server, which several Ruvo servers may share. */
export async function openServer(url: string): Promise<Database> {
  const pool = new pg.Pool({ connectionString: url, options, max: 20, connectionTimeoutMillis: 10_000 })
  // A connection that breaks while idle leaves the pool; the next query opens another.
  pool.on('error', () => {})
  await pool.query('select 1')

  const listeners: (() => Promise<void>)[] = []
  return {
    db: drizzle(pool) as unknown as Database['db'],
    listen: async (channel, hear, onGap) => {
      listeners.push(await keepListening(url, channel, hear, onGap))
    },
    close: async () => {
      await Promise.all(listeners.map(stop => stop()))
      await pool.end()
    },
  }
}

/** Holds one connection open for a channel, and opens it again after a break. */
async function keepListening(url: string, channel: string, hear: (payload: string) => void, onGap: () => void) {
  let client: pg.Client | null = null
  let retry: NodeJS.Timeout | undefined
  let stopped = false

  async function connect() {
    const fresh = new pg.Client({ connectionString: url, keepAlive: true })
    fresh.on('notification', message => hear(message.payload ?? ''))
    fresh.on('error', () => {})
    fresh.once('end', reconnect)
    await fresh.connect()
    await fresh.query(`listen ${pg.escapeIdentifier(channel)}`)
    client = fresh
  }

  function reconnect() {
    if (stopped) return
    clearTimeout(retry)
    retry = setTimeout(() => connect().then(onGap, reconnect), 1000)
  }

  await connect()
  return async () => {
    stopped = true
    clearTimeout(retry)
    await client?.end()
  }
}
