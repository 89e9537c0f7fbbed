import { drizzle } from 'drizzle-orm/node-postgres'
import pg from 'pg'
import { isDeadlock } from './errors'
import type { Database } from './index'

// Compiling a query costs more than these queries take. Days are compared as texts, which servers may write otherwise.
const options = [
  'TimeZone=UTC', 'DateStyle=ISO,YMD', 'jit=off', 'random_page_cost=1.1', 'pg_trgm.word_similarity_threshold=0.4',
].map(setting => `-c ${setting}`).join(' ')

/** A PostgreSQL server, which several Ruvo servers may share. */
export async function openServer(url: string): Promise<Database> {
  const pool = new pg.Pool({ connectionString: url, options, max: 20, connectionTimeoutMillis: 10_000 })
  // A connection that breaks leaves the pool; the next query opens another. Without anybody to hear of it, the process
  // would end: while it is idle the pool is told, and in a transaction the connection itself.
  pool.on('error', () => {})
  pool.on('connect', client => { client.on('error', () => {}) })
  await pool.query('select 1')
  pool.query = untilFree(pool.query.bind(pool)) as typeof pool.query
  const db = drizzle(pool)
  db.transaction = untilFree(async (...input: Parameters<typeof db.transaction>) => {
    // Left to the query builder, those that break as they begin would never leave the pool, until it has no others.
    const client = await pool.connect()
    return drizzle(client).transaction(...input).finally(() => client.release())
  }) as typeof db.transaction

  const listeners: (() => Promise<void>)[] = []
  return {
    db: db as unknown as Database['db'],
    listen: async (channel, hear, onGap) => {
      listeners.push(await keepListening(url, channel, hear, onGap))
    },
    close: async () => {
      await Promise.all(listeners.map(stop => stop()))
      await pool.end()
    },
  }
}

const mostTries = 5

/**
 * A work that learns its pages writes to the books of all its readers, who may be writing there themselves. Of two that
 * wait for each other PostgreSQL ends one, with nothing done: it begins anew.
 */
function untilFree<Input extends unknown[], T>(write: (...input: Input) => Promise<T>) {
  return async (...input: Input): Promise<T> => {
    for (let tries = 1; ; tries++) {
      try {
        return await write(...input)
      } catch (error) {
        if (tries === mostTries || !isDeadlock(error)) throw error
      }
    }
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
