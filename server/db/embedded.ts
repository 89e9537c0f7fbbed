import { AsyncLocalStorage } from 'node:async_hooks'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { PGlite } from '@electric-sql/pglite'
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm'
import { unaccent } from '@electric-sql/pglite/contrib/unaccent'
import { drizzle } from 'drizzle-orm/pglite'
import { damagedDatabaseError, DurableFiles, prepareFolder } from './folder'
import type { Database } from './index'

const bytea = 17
// Pictures are converted as a whole here. The package does it byte by byte, which takes ten times as long.
const pgliteOptions = {
  extensions: { pg_trgm, unaccent },
  serializers: { [bytea]: (bytes: Uint8Array) => `\\x${Buffer.from(bytes).toString('hex')}` },
  parsers: { [bytea]: (text: string) => Buffer.from(text.slice(2), 'hex') },
}

interface EmbeddedOptions {
  /** Without a folder, the data is only kept in memory. */
  folder?: string
  /** The result of another database's `copy()`. */
  copy?: Blob
}

interface Embedded extends Database {
  copy: () => Promise<Blob>
}

/** Starts PostgreSQL inside this process. */
export async function openEmbedded({ folder, copy }: EmbeddedOptions): Promise<Embedded> {
  const client = folder ? await openFolder(folder) : await PGlite.create({ loadDataDir: copy, ...pgliteOptions })
  // The data is in memory, so reading single rows is cheaper than the planner assumes.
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

/** PostgreSQL's flag for not syncing to disk. The package passes it by default. */
const fsyncOffFlag = '-F'

const durableStartParams = [
  ...PGlite.defaultStartParams.filter(param => param !== fsyncOffFlag),
  '-c', 'wal_sync_method=fsync', '-c', 'max_wal_size=64MB',
]

async function openFolder(folder: string): Promise<PGlite> {
  await prepareFolder(folder)
  let missingFile = ''
  let fatalLogLine = ''
  let errorMessage = ''
  try {
    const client = await PGlite.create({
      ...pgliteOptions,
      fs: new DurableFiles(folder),
      startParams: durableStartParams,
      onStderr: line => {
        if (/FATAL|PANIC/.test(line)) fatalLogLine = line
        return false
      },
    })
    missingFile = await findMissingFile(client)
    if (!missingFile) return client
    await client.close()
  } catch (error) {
    errorMessage = error instanceof Error ? error.message : ''
  }
  // The log usually has a more precise reason than the error.
  throw damagedDatabaseError(folder, missingFile || fatalLogLine || errorMessage)
}

/** Finds missing files and empty indexes, since an incomplete copy of the folder can open and only fail later. */
async function findMissingFile(client: PGlite): Promise<string> {
  const hasFile = `relkind in ('r', 't', 'i', 'S') and relpersistence <> 't'`
  const isEmptyIndex = `relkind = 'i' and size = 0`
  const { rows: [missing] } = await client.query<{ file: string }>(`
    select pg_relation_filepath(oid) as file from pg_class cross join pg_stat_file(pg_relation_filepath(oid), true)
    where ${hasFile} and (size is null or (${isEmptyIndex})) limit 1`)
  return missing ? `${missing.file} is missing` : ''
}

/**
 * Throws if code inside a transaction uses `db` instead of `tx`. The transaction occupies the only connection, so such
 * a query would wait forever.
 */
function rejectQueriesBesideTransaction(client: PGlite) {
  const insideTransaction = new AsyncLocalStorage<true>()
  const query = client.query.bind(client)
  const transaction = client.transaction.bind(client)
  const requireNoTransaction = () => {
    if (insideTransaction.getStore()) throw new Error('Inside a transaction, run every query on its own client (tx).')
  }
  client.query = (...input) => { requireNoTransaction(); return query(...input) }
  client.transaction = work => {
    requireNoTransaction()
    return transaction(tx => insideTransaction.run(true, () => work(tx)))
  }
}

/** Yields to the event loop before each query. Otherwise, new requests would wait until all queued queries are done. */
function yieldBetweenQueries(client: PGlite) {
  const runAlone = client._runExclusiveQuery.bind(client)
  client._runExclusiveQuery = work => runAlone(async () => { await yieldToEventLoop(); return work() })
}
