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
  pool.query = retryDeadlocks(pool.query.bind(pool)) as typeof pool.query
  const db = drizzle(pool)
  db.transaction = retryDeadlocks(async (...input: Parameters<typeof db.transaction>) => {
    // Left to the query builder, those that break as they begin would never leave the pool, until it has no others.
    const client = await pool.connect()
    return drizzle(client).transaction(...input).finally(() => client.release())
  }) as typeof db.transaction

  const listeners: (() => Promise<void>)[] = []
  return {
    db: db as unknown as Database['db'],
    listen: async (channel, onPayload, onGap) => {
      listeners.push(await keepListening(url, channel, onPayload, onGap))
    },
    close: async () => {
      await Promise.all(listeners.map(stop => stop()))
      await pool.end()
    },
  }
}

const maxAttempts = 5

/**
 * A work that learns its pages writes to the books of all its readers, who may be writing there themselves. Of two that
 * wait for each other PostgreSQL ends one, with nothing done: it begins anew.
 */
function retryDeadlocks<Input extends unknown[], T>(runQuery: (...input: Input) => Promise<T>) {
  return async (...input: Input): Promise<T> => {
    for (let attempt = 1; ; attempt++) {
      try {
        return await runQuery(...input)
      } catch (error) {
        if (attempt === maxAttempts || !isDeadlock(error)) throw error
      }
    }
  }
}

/** Holds one connection open for a channel, and opens it again after a break. */
async function keepListening(url: string, channel: string, onPayload: (payload: string) => void, onGap: () => void) {
  let client: pg.Client | null = null
  let retry: NodeJS.Timeout | undefined
  let stopped = false

  async function connect() {
    const newClient = new pg.Client({ connectionString: url, keepAlive: true })
    newClient.on('notification', message => onPayload(message.payload ?? ''))
    newClient.on('error', () => {})
    newClient.once('end', reconnect)
    await newClient.connect()
    await newClient.query(`listen ${pg.escapeIdentifier(channel)}`)
    client = newClient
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
