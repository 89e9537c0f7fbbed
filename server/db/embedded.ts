import { AsyncLocalStorage } from 'node:async_hooks'
import { existsSync } from 'node:fs'
import { chmod, mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm'
import { unaccent } from '@electric-sql/pglite/contrib/unaccent'
import { drizzle } from 'drizzle-orm/pglite'
import type { Database } from './index'

const bytea = 17
// Its own way of reading and writing pictures goes byte by byte, which takes ten times as long.
const quickBytes = {
  serializers: { [bytea]: (bytes: Uint8Array) => `\\x${Buffer.from(bytes).toString('hex')}` },
  parsers: { [bytea]: (text: string) => Buffer.from(text.slice(2), 'hex') },
}

interface Start {
  /** Left out: in memory. */
  folder?: string
  /** What `copy` made of another database. */
  copy?: Blob
}

interface Embedded extends Database {
  copy: () => Promise<Blob>
}

/** PostgreSQL inside this process. */
export async function openEmbedded({ folder, copy }: Start): Promise<Embedded> {
  if (folder) {
    if (!existsSync(join(folder, 'PG_VERSION'))) await makeWhole(folder)
    await keepToOwner(folder)
  }
  const client = await PGlite.create({
    dataDir: folder, loadDataDir: copy, extensions: { pg_trgm, unaccent }, ...quickBytes,
  })
  // The data lie in memory: looking a row up is cheaper than the planner thinks.
  await client.exec('set random_page_cost = 1.1; set work_mem = \'32MB\'; set pg_trgm.word_similarity_threshold = 0.4')
  refuseCrossing(client)
  return {
    db: drizzle(client) as unknown as Database['db'],
    listen: async (channel, hear) => { await client.listen(channel, hear) },
    close: () => client.close(),
    copy: () => client.dumpDataDir('none'),
  }
}

/** A database that was ended while it was being made would never start: it gets its place once it is whole. */
async function makeWhole(folder: string) {
  const unfinished = `${folder}-unfinished`
  await rm(unfinished, { recursive: true, force: true })
  await keepToOwner(unfinished)
  const client = await PGlite.create({ dataDir: unfinished })
  await client.close()
  await rename(unfinished, folder)
}

/** The files inside are made for anybody to read and write, so their folder lets nobody else in. */
async function keepToOwner(folder: string) {
  await mkdir(folder, { recursive: true })
  await chmod(folder, 0o700)
}

/**
 * There is one connection, which an open transaction holds: a query beside it, awaited inside it, would wait for ever.
 * Such a mistake fails at once instead.
 */
function refuseCrossing(client: PGlite) {
  const inside = new AsyncLocalStorage<true>()
  const query = client.query.bind(client)
  const transaction = client.transaction.bind(client)
  const refuse = () => {
    if (inside.getStore()) throw new Error('Inside a transaction every query goes through it.')
  }
  client.query = (...input) => { refuse(); return query(...input) }
  client.transaction = work => { refuse(); return transaction(tx => inside.run(true, () => work(tx))) }
}
