/*
 * Runs `migrate`, `writeDump` and `readDump` against an embedded database unpacked from an archive
 * of the first version. The tests share that database and build on each other: the first one
 * migrates it, the following ones read or compare the migrated state, and the last one leaves it
 * in a state that `migrate` rejects. The backup is written before any migration, so restoring it
 * has to take the old data through the same steps. Helpers at the end read contents, sequences and
 * schema in a fixed order, so that two databases can be compared directly.
 */
import { execFileSync } from 'node:child_process'
import fs, { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { sql } from 'drizzle-orm'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { hourIn } from '../clock'
import { readDump, writeDump } from './dump'
import { openEmbedded } from './embedded'
import { loadAppliedScripts, migrate } from './migrate'
import { firstRow, rows, type Database, type Db } from './index'

// `firstFolder.tar.br` contains a database of the first version, with rows in every table.
let home: string
/**
 * Holds the unmigrated data until the last test overwrites it, so tests that restore the old data
 * must come before that one.
 */
let backup: string
let oldDatabase: Database

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'ruvo-old-'))
  const folder = join(home, 'db')
  await mkdir(folder)
  const archive = brotliDecompressSync(await readFile(new URL('firstFolder.tar.br', import.meta.url)))
  execFileSync('tar', ['-x', '-C', folder], { input: archive })
  oldDatabase = await openEmbedded({ folder })
  // These rows must exist before the dump is written, or the migrated and the restored database
  // would differ.
  await addImportedVolumes(oldDatabase.db)
  backup = join(home, 'backup')
  await writeDump(oldDatabase, backup)
})

afterEach(() => {
  // The order matters: the original `readFile` has to be back on the module object before the sync
  // copies it to the named imports that `migrate.ts` uses.
  vi.restoreAllMocks()
  syncBuiltinESMExports()
})

afterAll(async () => {
  // The database has its files inside `home`, so it is closed before the folder is deleted.
  await oldDatabase.close()
  await rm(home, { recursive: true })
})

test('migrates a database of the first version to the current schema without losing data', async () => {
  const before = await contents(oldDatabase.db)
  // A table without rows would pass the comparison below without proving anything, so the archive
  // must fill all of them.
  expect(Object.values(before).filter(table => !table.length)).toEqual([])
  // Later versions count pages by another rule, and this reading log starts in the middle of books.
  const zoneOf = (reader: unknown) => String(before.users?.find(({ id }) => id === reader)?.time_zone)
  // `before` becomes the expected result here. `toMatchObject` ignores properties that are missing
  // from it, so a deleted one isn't compared, while `hour` is added and must match: the hour in
  // the reader's time zone, or null for untimed entries.
  for (const entry of before.reading_log ?? []) {
    delete entry.pages
    // A later migration adds the hour to sessions.
    entry.hour = entry.timed ? hourIn(zoneOf(entry.user_id), new Date(String(entry.at))) : null
  }
  for (const work of before.works ?? []) {
    // A later migration removes this column.
    delete work.short_key
    // Later versions add the words after an apostrophe.
    work.search_text = expect.stringContaining(String(work.search_text))
  }
  // Both changes come after `before` was read and before `migrate`, so the test passes only if the
  // migration restores the computed values and cleans the names.
  await corruptComputedColumns(oldDatabase.db)
  await addInvisibleCharacters(oldDatabase.db)

  await migrate(oldDatabase)
  // Passing `before` leaves out tables that later migrations add. New columns are tolerated too,
  // but a lost or additional row in an old table fails.
  expect(await contents(oldDatabase.db, before)).toMatchObject(before)
  const newDatabase = await openEmbedded({})
  await migrate(newDatabase)
  expect(await schema(oldDatabase.db)).toEqual(await schema(newDatabase.db))
  await newDatabase.close()
})

// The import row 'Harbour (2011), #1; Tide #0.5' yields two names without their numbers, whereas
// the cut '2011), #1' yields none.
test('fills the series of works from earlier imports, except cut names', async () => {
  expect(await rows(oldDatabase.db, sql`select series, search_text from works where series <> '{}'`)).toEqual([{
    series: ['Harbour (2011)', 'Tide'], search_text: ' harbour 2011 tide | a kettle for the dragon |~ wilhelmina thistlecombe ~',
  }])
})

test('restores a backup of the first version into an empty database', async () => {
  const restoredDatabase = await openEmbedded({})
  await readDump(restoredDatabase, backup)
  // The backup is older than the wrong values and invisible characters written by the first test,
  // so equality also shows that no trace of them is left.
  expect(await contents(restoredDatabase.db)).toEqual(await contents(oldDatabase.db))
  expect(await schema(restoredDatabase.db)).toEqual(await schema(oldDatabase.db))
  expect(await counters(restoredDatabase.db)).toEqual(await counters(oldDatabase.db))
  await restoredDatabase.close()
})

test('refuses to restore a backup into a database with data, and suggests a new one', async () => {
  await expect(readDump(oldDatabase, backup)).rejects.toThrow('createdb')
})

test('recomputes search keys from another PostgreSQL version, unless another author has the new key', async () => {
  // 'Émile' gets the new key 'emile'. 'Zoé' would become 'zoe', but 'Zoë' already has that key, so
  // 'zoe elsewhere' stays.
  await oldDatabase.db.execute(sql`
    insert into authors (id, name, key) select gen_random_uuid(), name, key
    from (values ('Émile', 'as elsewhere'), ('Zoë', 'zoe'), ('Zoé', 'zoe elsewhere')) as given (name, key)`)
  await oldDatabase.db.execute(sql`
    insert into works (id, title, created_at) values (gen_random_uuid(), 'Aged 13¾', now())`)
  // Triggers fill these columns, so the differing values are written by a separate update after
  // the insert. They join the 3 of '¾' to 13, and the restore must separate them again.
  await oldDatabase.db.execute(sql`
    update works set title_key = 'aged 133 4', search_text = '| aged 133 4 |~' where title = 'Aged 13¾'`)
  const movedBackup = join(home, 'moved')
  await writeDump(oldDatabase, movedBackup)
  const restoredDatabase = await openEmbedded({})
  await readDump(restoredDatabase, movedBackup)
  expect(await rows(restoredDatabase.db, sql`select key from authors where name in ('Émile', 'Zoë', 'Zoé') order by key`))
    .toEqual([{ key: 'emile' }, { key: 'zoe' }, { key: 'zoe elsewhere' }])
  expect(await rows(restoredDatabase.db, sql`select title_key, search_text from works where title = 'Aged 13¾'`))
    .toEqual([{ title_key: 'aged 13 3 4', search_text: '| aged 13 3 4 |~' }])
  await restoredDatabase.close()
})

// Vitest adds the hash of a new migration to the snapshot. Commit it with the migration.
test('no released migration has changed', async () => {
  // Functions scripts are skipped, since they may change and then run again.
  for (const [name, hash] of await loadAppliedScripts(oldDatabase.db)) {
    if (name.startsWith('migrations/')) expect(hash, name).toMatchSnapshot(name)
  }
})

test.each([
  ['keeps the functions if only comments and empty lines have changed', true,
    (text: string) => text.replaceAll(/^( *)-- .*/gm, '\n$1-- Reworded')],
  ['creates the functions again if a statement has changed', false,
    (text: string) => `${text}--> statement-breakpoint\nselect 1`],
])('%s', async (_, keepsFunctions, editScript) => {
  // `migrate` drops the functions before creating them, so a new oid shows that the scripts ran,
  // and the same oid that it returned early.
  const loadFunctionId = async () =>
    (await firstRow<{ oid: number }>(oldDatabase.db, sql`select oid from pg_proc where proname = 'search_key'`))?.oid
  const idBefore = await loadFunctionId()
  // Taken before the spy is installed, since the mock would otherwise call itself without end.
  const { readFile: readUneditedFile } = fs
  vi.spyOn(fs, 'readFile').mockImplementation(async (file, options) => {
    const content = await readUneditedFile(file, options)
    return String(file).includes('/sql/') ? editScript(String(content)) : content
  })
  // Without this, the named import of `readFile` in `migrate.ts` would still be the unmocked
  // function.
  syncBuiltinESMExports()
  await migrate(oldDatabase)
  expect(await loadFunctionId() === idBefore).toBe(keepsFunctions)
})

test('rejects databases and backups of a newer version', async () => {
  // No migration file has this name, which is how `requireKnownMigrations` recognizes newer data.
  // The row stays, so `migrate` fails on this database from here on.
  await oldDatabase.db.execute(sql`insert into applied_scripts values ('migrations/9999_later.sql', '')`)
  await expect(migrate(oldDatabase)).rejects.toThrow('newer version')
  await writeDump(oldDatabase, backup)
  const empty = await openEmbedded({})
  await expect(readDump(empty, backup)).rejects.toThrow('newer version')
  await empty.close()
})

type Contents = Record<string, Record<string, unknown>[]>

/** Loads all rows of all tables, or only of those in `knownTables`. */
async function contents(db: Db, knownTables?: Contents): Promise<Contents> {
  // `applied_scripts` is left out because migrating adds rows to it.
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = 'public' and tablename <> 'applied_scripts' order by 1`)
  const contentsByTable: Contents = {}
  for (const { name } of tables.filter(table => !knownTables || knownTables[table.name])) {
    // Sorting by the text of the whole row needs no common key column. `to_json` turns times into
    // strings.
    const all = await rows<{ row: Record<string, unknown> }>(db, sql`
      select to_json(each) as row from ${sql.identifier(name)} each order by each::text`)
    contentsByTable[name] = all.map(({ row }) => row)
  }
  return contentsByTable
}

/** The last values of all sequences. */
const counters = (db: Db) => rows(db, sql`select sequencename, last_value from pg_sequences order by 1`)

/** Adds rows of a committed import. Early versions cut the name of a series that has brackets. */
async function addImportedVolumes(db: Db) {
  // Both rows keep the `work_id` of the row they are copied from, so the whole and the cut name
  // belong to the same work.
  await db.execute(sql`
    insert into import_rows (job_id, place, "row", state, work_id)
    select job_id, new_place, json_build_object('title', 'Kettle', 'series', series), 'added', work_id
    from import_rows cross join (values (1, 'Harbour (2011), #1; Tide #0.5'), (2, '2011), #1')) as volumes (new_place, series)`)
}

/** Writes wrong values into columns that triggers fill, as if their rules had changed. */
async function corruptComputedColumns(db: Db) {
  await db.transaction(async tx => {
    // Ordinary triggers don't fire in this role, so the wrong values stay. `local` ends the
    // setting with the transaction, and `migrate` runs with triggers again.
    await tx.execute(sql`set local session_replication_role = replica`)
    await tx.execute(sql`update works set cover_file = 'x', cover_tint = 'x', author_refs = '[]', byline = 'x', isbn = 'x'`)
    await tx.execute(sql`update user_books set level = 'everyone', newest = false, seconds_read = 1`)
    await tx.execute(sql`update reading_log set pages = 99`)
    await tx.execute(sql`delete from work_ratings`)
  })
}

/** Adds invisible characters and line breaks to names, which could be used to imitate other readers. */
async function addInvisibleCharacters(db: Db) {
  for (const column of ['users.display_name', 'clubs.name', 'custom_shelves.name', 'works.title', 'authors.name']) {
    const [table = '', name = ''] = column.split('.')
    await db.execute(sql`
      update ${sql.identifier(table)} set ${sql.identifier(name)} = ${'\u202E\n'} || ${sql.identifier(name)} || ${'\u200B\r\n\t'}`)
  }
}

async function schema(db: Db) {
  // Definitions are sorted as text, so neither the order of creation nor that of columns matters.
  // Internal triggers, such as those of foreign keys, are left out.
  return firstRow(db, sql`
    select
      array(select format('%s.%s %s %s %s', table_name, column_name, udt_name, is_nullable, column_default)
        from information_schema.columns where table_schema = 'public' order by 1) as columns,
      array(select format('%s %s %s', conrelid::regclass, conname, pg_get_constraintdef(oid))
        from pg_constraint where connamespace = 'public'::regnamespace order by 1) as constraints,
      array(select indexdef from pg_indexes where schemaname = 'public' order by 1) as indexes,
      array(select format('%s %s', relname, relpersistence)
        from pg_class where relnamespace = 'public'::regnamespace order by 1) as relations,
      array(select pg_get_triggerdef(oid) from pg_trigger where not tgisinternal order by 1) as triggers,
      array(select pg_get_functiondef(oid) from pg_proc
        where pronamespace = 'public'::regnamespace and prolang <> 13 and prokind = 'f' order by 1) as functions`)
}
