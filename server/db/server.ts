import { drizzle, type NodePgDatabase } from 'drizzle-orm/node-postgres'
import pg from 'pg'
import { isDeadlock } from './errors'
import type { Database } from './index'

// Compiling these queries (`jit`) or starting parallel workers takes longer than running them, so both are off. Dates
// are compared as texts, so their format must be fixed.
const sessionOptions = [
  'TimeZone=UTC', 'DateStyle=ISO,YMD', 'jit=off', 'max_parallel_workers_per_gather=0', 'random_page_cost=1.1',
  'pg_trgm.word_similarity_threshold=0.4',
].map(setting => `-c ${setting}`).join(' ')

/** Firewalls can drop idle connections silently. Regular probes prevent this, or detect the broken connection. */
const keepAliveOptions = { keepAlive: true, keepAliveInitialDelayMillis: 30_000 }

/** Connects to a PostgreSQL server, which several Ruvo servers can share. */
export async function connectToServer(url: string): Promise<Database> {
  const pool = new pg.Pool({
    connectionString: url, options: sessionOptions, connectionTimeoutMillis: 10_000, ...keepAliveOptions,
    // Home sends several requests at once, which would take twice as long on new connections.
    min: 6,
    max: 20,
  })
  ignoreConnectionErrors(pool)
  await pool.query('select 1')
  pool.query = retryDeadlocks(pool.query.bind(pool)) as typeof pool.query
  const db = drizzle(pool)
  db.transaction = retryDeadlocks(transactionsOf(pool)) as typeof db.transaction

  const stopFunctions: (() => Promise<void>)[] = []
  return {
    db: db as unknown as Database['db'],
    listen: async (channel, onPayload, onGap) => {
      stopFunctions.push(await keepListening(url, channel, onPayload, onGap))
    },
    close: async () => {
      await Promise.all(stopFunctions.map(stopListening => stopListening()))
      await pool.end()
    },
  }
}

function ignoreConnectionErrors(pool: pg.Pool) {
  // The pool replaces broken connections itself. But without error handlers, a broken connection would end the process.
  // Idle connections report errors to the pool, and those in a transaction to their client.
  pool.on('error', () => {})
  pool.on('connect', client => { client.on('error', () => {}) })
}

/** The query builder doesn't release connections that break at the start of a transaction, so this does. */
function transactionsOf(pool: pg.Pool) {
  return async (...input: Parameters<NodePgDatabase['transaction']>) => {
    const client = await pool.connect()
    return drizzle(client).transaction(...input).finally(() => client.release())
  }
}

const maxAttempts = 5

/**
 * Repeats queries and transactions that PostgreSQL has aborted because of a deadlock. For example, a new page count of
 * a work updates the books of all its readers, who may be changing them at the same time.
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

const reconnectDelayMs = 1000

/** Listens to a channel on a separate connection, and reconnects when it breaks. */
async function keepListening(url: string, channel: string, onPayload: (payload: string) => void, onGap: () => void) {
  let client: pg.Client | null = null
  let reconnectTimer: NodeJS.Timeout | undefined
  let isStopped = false

  async function connect() {
    const newClient = new pg.Client({ connectionString: url, ...keepAliveOptions })
    newClient.on('notification', message => onPayload(message.payload ?? ''))
    newClient.on('error', () => {})
    newClient.once('end', reconnect)
    await newClient.connect()
    await newClient.query(`listen ${pg.escapeIdentifier(channel)}`)
    client = newClient
  }

  function reconnect() {
    if (isStopped) return
    clearTimeout(reconnectTimer)
    reconnectTimer = setTimeout(() => connect().then(onGap, reconnect), reconnectDelayMs)
  }

  await connect()
  return async () => {
    isStopped = true
    clearTimeout(reconnectTimer)
    await client?.end()
  }
}
