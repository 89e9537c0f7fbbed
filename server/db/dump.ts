import { createReadStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGunzip, createGzip } from 'node:zlib'
import { sql } from 'drizzle-orm'
import { createDatabaseCommand, loadAppliedScripts, makeTables, migrate } from './migrate'
import { rows, type Database, type Db } from './index'

/*
 * A dump consists of lines of JSON, compressed with gzip. The first line lists the migrations that created the tables.
 * Then come the name and columns of each table, followed by its rows, with all values as text. To restore a dump, the
 * same tables are created and filled, and then migrated. So newer versions of PostgreSQL and Ruvo can read old dumps.
 */
type Metadata = { migrations: Record<string, string> } | TableHeading | { sequence: string, value: string }
interface TableHeading { table: string, columns: string[] }

/** Small enough to fit into memory even if each row contains a picture. */
const batchSize = 50

/** Thrown if the file can't be written, as opposed to errors of the database. */
export class DumpFileError extends Error {
  constructor(file: string, { code = '', message }: NodeJS.ErrnoException) {
    const reasons: Record<string, string> = {
      ENOENT: 'there is no such folder', ENOTDIR: 'there is no such folder',
      EACCES: 'you may not write there', EISDIR: 'it has a folder of that name',
      ENOSPC: 'its disk is full', EDQUOT: 'its disk is full', EROFS: 'its disk is read-only',
    }
    super(`The backup can't be written into ${dirname(resolve(file))}: ${reasons[code] ?? message}.`)
  }
}

/** Writes a consistent snapshot of all data to a file. */
export async function writeDump({ db }: Database, file: string) {
  const throwFileError = (error: NodeJS.ErrnoException) => { throw new DumpFileError(file, error) }
  // Only the owner may read the file, since it contains everybody's data.
  const output = await open(file, 'w', 0o600).catch(throwFileError)
  const write = async (chunks: AsyncIterable<Buffer>) => {
    for await (const chunk of chunks) await output.appendFile(chunk).catch(throwFileError)
    await output.sync().catch(throwFileError)
  }
  try {
    await db.transaction(async tx => {
      await useStandardFormats(tx)
      await pipeline(dumpLines(tx), createGzip(), write)
    }, { isolationLevel: 'repeatable read' })
  } finally {
    await output.close()
  }
}

async function* dumpLines(tx: Db): AsyncGenerator<string> {
  const jsonLine = (metadata: Metadata) => `${JSON.stringify(metadata)}\n`
  const migrations = [...await loadAppliedScripts(tx)].filter(([name]) => name.startsWith('migrations/'))
  if (!migrations.length) throw new Error('This database holds nothing yet.')
  yield jsonLine({ migrations: Object.fromEntries(migrations) })

  for (const { table, columns } of await loadTables(tx)) {
    yield jsonLine({ table, columns })
    yield* rowLines(tx, { table, columns })
  }

  const sequences = await rows<{ sequence: string, value: string }>(tx, sql`
    select quote_ident(sequencename) as sequence, last_value::text as value from pg_sequences
    where schemaname = current_schema() and last_value is not null`)
  yield sequences.map(jsonLine).join('')
}

async function* rowLines(tx: Db, { table, columns }: TableHeading): AsyncGenerator<string> {
  const values = sql.join(columns.map(column => sql`${sql.identifier(column)}::text`), sql`, `)
  await tx.execute(sql`
    declare dumped cursor for select to_json(array[${values}])::text as line from ${sql.identifier(table)}`)
  for (;;) {
    const batch = await rows<{ line: string }>(tx, sql`fetch ${sql.raw(`${batchSize}`)} from dumped`)
    if (!batch.length) break
    yield batch.map(({ line }) => `${line}\n`).join('')
  }
  await tx.execute(sql`close dumped`)
}

const loadTables = (db: Db) => rows<TableHeading>(db, sql`
  select relname as table, array(
    select attname::text from pg_attribute where attrelid = pg_class.oid and attnum > 0 and not attisdropped order by attnum
  ) as columns
  from pg_class
  where relkind = 'r' and relnamespace = current_schema()::regnamespace and relname <> 'applied_scripts' order by relname`)

/** Whether a file is a complete dump. */
export async function isDump(file: string): Promise<boolean> {
  let firstCharacters = ''
  // The whole file is read, since an incomplete one only fails at its end.
  const readToEnd = async (text: AsyncIterable<Buffer>) => {
    for await (const chunk of text) firstCharacters ||= chunk.toString('latin1', 0, 20)
  }
  await pipeline(createReadStream(file), createGunzip(), readToEnd).catch(() => { firstCharacters = '' })
  return firstCharacters.startsWith('{"migrations":')
}

/** Restores a dump into an empty database and migrates it. */
export async function readDump(database: Database, file: string) {
  await database.db.transaction(async tx => {
    if ((await loadTables(tx)).length) {
      throw new Error('it already contains data. Put another name into DATABASE_URL, and create an empty database with '
        + `that name: ${createDatabaseCommand}`)
    }
    await useStandardFormats(tx)
    await unzip(file, text => fillTables(tx, linesOf(text)))
  })
  await migrate(database)
}

/** Node.js 20 only reports that the pipeline was aborted, so an error of `readText` is kept and thrown instead. */
async function unzip(file: string, readText: (text: AsyncIterable<Buffer>) => Promise<void>) {
  let readError: unknown
  const readAndKeepError = (text: AsyncIterable<Buffer>) => readText(text).catch(error => {
    readError = error
    throw error
  })
  await pipeline(createReadStream(file), createGunzip(), readAndKeepError)
    .catch(pipelineError => { throw readError ?? pipelineError })
}

async function fillTables(tx: Db, lines: AsyncIterable<string>) {
  let foreignKeys: ForeignKey[] = []
  let insertIntoTable: ((dumpedRows: string[]) => Promise<void>) | undefined
  for await (const part of metadataAndRowBatches(lines)) {
    if (Array.isArray(part)) {
      await insertIntoTable?.(part)
    } else if ('migrations' in part) {
      await makeTables(tx, new Map(Object.entries(part.migrations)))
      foreignKeys = await dropForeignKeys(tx)
    } else if ('table' in part) {
      // A migration may have inserted rows.
      await tx.execute(sql`delete from ${sql.identifier(part.table)}`)
      insertIntoTable = await prepareInsert(tx, part)
    } else {
      await tx.execute(sql`select setval(${part.sequence}::regclass, ${part.value}::bigint)`)
    }
  }
  await restoreForeignKeys(tx, foreignKeys)
}

async function* metadataAndRowBatches(lines: AsyncIterable<string>): AsyncGenerator<Metadata | string[]> {
  let batch: string[] = []
  for await (const line of lines) {
    const isRow = line.startsWith('[')
    const isBatchComplete = !isRow || batch.length === batchSize
    if (isBatchComplete && batch.length) {
      yield batch
      batch = []
    }
    if (isRow) batch.push(line)
    else yield JSON.parse(line) as Metadata
  }
  if (batch.length) yield batch
}

async function prepareInsert(tx: Db, { table, columns }: TableHeading) {
  const columnTypes = await rows<{ name: string, type: string }>(tx, sql`
    select attname as name, format_type(atttypid, atttypmod) as type from pg_attribute
    where attrelid = ${table}::regclass and attnum > 0`)
  const typeByColumn = new Map(columnTypes.map(({ name, type }) => [name, type]))
  const names = sql.join(columns.map(column => sql.identifier(column)), sql`, `)
  const values = sql.join(columns.map((column, index) =>
    sql.raw(`(dumped_row ->> ${index})::${typeByColumn.get(column)}`)), sql`, `)
  return async (dumpedRows: string[]) => {
    const jsonRows = `[${dumpedRows.join()}]`
    await tx.execute(sql`
      insert into ${sql.identifier(table)} (${names})
      select ${values} from jsonb_array_elements(${jsonRows}::jsonb) as dumped_row`)
  }
}

interface ForeignKey { table: string, name: string, definition: string }

/** Drops the foreign keys, so that tables can be filled in any order. */
async function dropForeignKeys(tx: Db): Promise<ForeignKey[]> {
  const foreignKeys = await rows<ForeignKey>(tx, sql`
    select conrelid::regclass::text as table, quote_ident(conname) as name, pg_get_constraintdef(oid) as definition
    from pg_constraint where contype = 'f' and connamespace = current_schema()::regnamespace`)
  for (const { table, name } of foreignKeys) await tx.execute(sql.raw(`alter table ${table} drop constraint ${name}`))
  return foreignKeys
}

async function restoreForeignKeys(tx: Db, foreignKeys: ForeignKey[]) {
  for (const { table, name, definition } of foreignKeys) {
    await tx.execute(sql.raw(`alter table ${table} add constraint ${name} ${definition}`))
  }
}

/** Sets the text format of dates, numbers and bytes, which servers can configure differently. */
async function useStandardFormats(tx: Db) {
  await tx.execute(sql`
    select set_config('datestyle', 'ISO, YMD', true), set_config('timezone', 'UTC', true),
      set_config('extra_float_digits', '1', true), set_config('bytea_output', 'hex', true)`)
}

async function* linesOf(text: AsyncIterable<Buffer>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let incompleteLine = ''
  for await (const chunk of text) {
    const lines = (incompleteLine + decoder.decode(chunk, { stream: true })).split('\n')
    incompleteLine = lines.pop() ?? ''
    yield* lines
  }
}
