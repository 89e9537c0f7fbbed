import { AsyncLocalStorage } from 'node:async_hooks'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { PGlite } from '@electric-sql/pglite'
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm'
import { unaccent } from '@electric-sql/pglite/contrib/unaccent'
import { drizzle } from 'drizzle-orm/pglite'
import { damagedDatabaseError, DurableFiles, prepareFolder } from './folder'
import type { Database } from './index'

const bytea = 17
// Its own way of reading and writing pictures goes byte by byte, which takes ten times as long.
const pgliteOptions = {
  extensions: { pg_trgm, unaccent },
  serializers: { [bytea]: (bytes: Uint8Array) => `\\x${Buffer.from(bytes).toString('hex')}` },
  parsers: { [bytea]: (text: string) => Buffer.from(text.slice(2), 'hex') },
}

interface EmbeddedOptions {
  /** Left out: in memory. */
  folder?: string
  /** What `copy` made of another database. */
  copy?: Blob
}

interface Embedded extends Database {
  copy: () => Promise<Blob>
}

/** PostgreSQL inside this process. */
export async function openEmbedded({ folder, copy }: EmbeddedOptions): Promise<Embedded> {
  const client = folder ? await openFolder(folder) : await PGlite.create({ loadDataDir: copy, ...pgliteOptions })
  // The data lie in memory: looking a row up is cheaper than the planner thinks.
  await client.exec('set random_page_cost = 1.1; set work_mem = \'32MB\'; set pg_trgm.word_similarity_threshold = 0.4')
  rejectQueriesBesideTransaction(client)
  yieldBetweenQueries(client)
  return {
    db: drizzle(client) as unknown as Database['db'],
    listen: async (channel, onPayload) => { await client.listen(channel, onPayload) },
    close: () => client.close(),
    copy: () => client.dumpDataDir('none'),
  }
}

async function openFolder(folder: string): Promise<PGlite> {
  await prepareFolder(folder)
  let damage = ''
  try {
    const client = await PGlite.create({
      ...pgliteOptions,
      fs: new DurableFiles(folder),
      // Left to itself, the package would sync nothing.
      startParams: [...PGlite.defaultStartParams.filter(param => param !== '-F'), '-c', 'wal_sync_method=fsync',
        '-c', 'max_wal_size=64MB'],
      onStderr: line => {
        if (/FATAL|PANIC/.test(line)) damage = line
        return false
      },
    })
    damage = await findMissingFile(client)
    if (!damage) return client
    await client.close()
  } catch (error) {
    // Most often its log has said why.
    damage ||= error instanceof Error ? error.message : ''
  }
  throw damagedDatabaseError(folder, damage)
}

/** A copy that was cut off may open, and fail once somebody asks for what it lacks. No index is ever empty. */
async function findMissingFile(client: PGlite): Promise<string> {
  const { rows: [missing] } = await client.query<{ file: string }>(`
    select pg_relation_filepath(oid) as file from pg_class cross join pg_stat_file(pg_relation_filepath(oid), true)
    where relkind in ('r', 't', 'i', 'S') and relpersistence <> 't' and (size is null or (relkind = 'i' and size = 0))
    limit 1`)
  return missing ? `${missing.file} is missing` : ''
}

/**
 * There is one connection, which an open transaction holds: a query beside it, awaited inside it, would wait for ever.
 * Such a mistake fails at once instead.
 */
function rejectQueriesBesideTransaction(client: PGlite) {
  const insideTransaction = new AsyncLocalStorage<true>()
  const query = client.query.bind(client)
  const transaction = client.transaction.bind(client)
  const requireNoTransaction = () => {
    if (insideTransaction.getStore()) throw new Error('Inside a transaction every query goes through it.')
  }
  client.query = (...input) => { requireNoTransaction(); return query(...input) }
  client.transaction = work => {
    requireNoTransaction()
    return transaction(tx => insideTransaction.run(true, () => work(tx)))
  }
}

/** Waiting queries would follow each other without a pause, and new connections would wait for the last of them. */
function yieldBetweenQueries(client: PGlite) {
  const runAlone = client._runExclusiveQuery.bind(client)
  client._runExclusiveQuery = work => runAlone(async () => { await yieldToEventLoop(); return work() })
}
