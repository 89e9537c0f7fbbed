import { createHash } from 'node:crypto'
import { mkdir, readFile, readdir, rename, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sql } from 'drizzle-orm'
import pg from 'pg'
import { openDatabase, type Database } from '../db'
import { openEmbedded } from '../db/embedded'
import { migrate } from '../db/migrate'

/** Creates a database with empty tables, in memory or on the server in TEST_DATABASE_URL. */
export function testDatabase(): Promise<Database> {
  const serverUrl = process.env.TEST_DATABASE_URL
  return serverUrl ? createOnServer(serverUrl) : openInMemory()
}

/** Creating the tables takes seconds, so the first run saves a copy for the next ones. */
async function openInMemory(): Promise<Database> {
  const folder = join(tmpdir(), 'ruvo-tests')
  const file = join(folder, `${await hashOfSqlFiles()}.tar`)
  const savedCopy = await readFile(file).catch(() => null)
  if (savedCopy) return openEmbedded({ copy: new Blob([savedCopy]) })

  const database = await openEmbedded({})
  await migrate(database)
  const newCopy = await database.copy()
  await mkdir(folder, { recursive: true })
  // Write to a temporary file first, since other test files may read the copy at the same time.
  const temporaryFile = `${file}.${process.pid}`
  await writeFile(temporaryFile, Buffer.from(await newCopy.arrayBuffer()))
  await rename(temporaryFile, file)
  return database
}

async function hashOfSqlFiles(): Promise<string> {
  const folder = new URL('../db/', import.meta.url).pathname
  const files = (await readdir(folder, { recursive: true })).filter(file => file.endsWith('.sql')).sort()
  const hash = createHash('sha256')
  for (const file of files) hash.update(await readFile(join(folder, file)))
  return hash.digest('hex').slice(0, 16)
}

/** Creates a separate database for each test file, since test files run in parallel. */
async function createOnServer(serverUrl: string): Promise<Database> {
  const name = `ruvo_test_${process.pid}_${Date.now()}`
  const runOnServer = async (command: string) => {
    const client = new pg.Client({ connectionString: serverUrl })
    await client.connect()
    await client.query(command)
    await client.end()
  }
  await runOnServer(`create database ${name} template template0 encoding 'UTF8' locale 'C.UTF-8'`)
  const url = new URL(serverUrl)
  url.pathname = `/${name}`
  const database = await openDatabase({ url: url.href })
  await migrate(database)
  return {
    ...database,
    close: async () => {
      await database.close()
      await runOnServer(`drop database ${name} with (force)`)
    },
  }
}

/** Deletes all rows with foreign keys and triggers disabled. `truncate` would take twenty times as long. */
export async function emptyTables({ db }: Database) {
  await db.execute(sql`do $$
    declare name text;
    begin
      set local session_replication_role = replica;
      for name in select tablename from pg_tables where schemaname = 'public' and tablename <> 'applied_scripts' loop
        execute format('delete from %I', name);
      end loop;
    end $$`)
}
