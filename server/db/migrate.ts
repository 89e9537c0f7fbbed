import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import { firstRow, rows, type Database, type Db } from './index'

const databaseFolder = new URL('.', import.meta.url)

interface Script { name: string, text: string, hash: string }

async function readScript(name: string): Promise<Script> {
  // Git can check out files with Windows line endings, which would change the hash.
  const text = (await readFile(new URL(name, databaseFolder), 'utf8')).replaceAll('\r\n', '\n')
  return { name, text, hash: hashText(text) }
}

const hashText = (text: string) => createHash('sha256').update(text).digest('hex')

/**
 * Reads a script that runs again when its hash changes. Comments and empty lines don't change it, since running these
 * scripts recomputes all books and locks most tables meanwhile.
 */
async function readFunctionScript(name: string): Promise<Script> {
  const script = await readScript(name)
  const isCommentOrEmpty = (line: string) => /^\s*(--|$)/.test(line)
  const statements = script.text.split('\n').filter(line => !isCommentOrEmpty(line)).join('\n')
  return { ...script, hash: hashText(statements) }
}

async function readMigrations(): Promise<Script[]> {
  const names = (await readdir(new URL('migrations/', databaseFolder))).filter(name => name.endsWith('.sql')).sort()
  return Promise.all(names.map(name => readScript(`migrations/${name}`)))
}

/**
 * Migrates a database to the schema of this version. If several servers start at once, the others wait for the first.
 *
 * Functions and triggers can depend on columns that a migration changes, so they are dropped before the migrations and
 * created again afterwards. Then the columns that triggers fill are recomputed, since their rules may have changed.
 */
export async function migrate({ db }: Database) {
  const migrations = await readMigrations()
  const functionScripts = await Promise.all(
    ['sql/functions.sql', 'sql/triggers.sql', 'sql/fill.sql'].map(readFunctionScript))

  await db.transaction(async tx => {
    await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo migrations'))`)
    await tx.execute(sql`set local client_min_messages = warning`)
    const applied = await loadAppliedScripts(tx)
    requireKnownMigrations(migrations, applied)
    await checkLocale(tx)
    const missingMigrations = migrations.filter(({ name }) => !applied.has(name))
    const functionsAreCurrent = functionScripts.every(({ name, hash }) => applied.get(name) === hash)
    if (!missingMigrations.length && functionsAreCurrent) return

    const isNewOrRestored = !applied.has('sql/functions.sql')
    await dropFunctions(tx)
    for (const script of [...missingMigrations, ...functionScripts]) await runScript(tx, script)
    // Restored rows can contain author keys that another version of PostgreSQL has computed differently.
    if (isNewOrRestored) await runScript(tx, await readScript('sql/keys.sql'))
    await markFunctions(tx, functionScripts)
  })
}

/** Creates the tables of a backup by running the same migrations. `migrate` adds functions and triggers later. */
export async function makeTables(tx: Db, applied: Map<string, string>) {
  const migrations = await readMigrations()
  requireKnownMigrations(migrations, applied)
  await loadAppliedScripts(tx)
  await checkLocale(tx)
  for (const script of migrations.filter(({ name }) => applied.has(name))) await runScript(tx, script)
}

/** Loads the names and hashes of the scripts that have run on this database, and prepares a new database. */
export async function loadAppliedScripts(tx: Db): Promise<Map<string, string>> {
  await tx.execute(sql`create extension if not exists pg_trgm`)
  await tx.execute(sql`create extension if not exists unaccent`)
  await tx.execute(sql`create table if not exists applied_scripts (name text primary key, hash text not null)`)
  const scripts = await rows<{ name: string, hash: string }>(tx, sql`select name, hash from applied_scripts`)
  return new Map(scripts.map(({ name, hash }) => [name, hash]))
}

/** Throws if this version doesn't have exactly the migrations that have run on the database. */
function requireKnownMigrations(migrations: Script[], applied: Map<string, string>) {
  const knownHashes = new Map(migrations.map(({ name, hash }) => [name, hash]))
  for (const [name, hash] of applied) {
    const isMigration = name.startsWith('migrations/')
    if (!isMigration || knownHashes.get(name) === hash) continue
    if (!knownHashes.has(name)) throw new Error('These data come from a newer version of Ruvo. Start that one.')
    throw new Error(`These data were made with another ${name}. Take back what has changed in that file, and add a new one.`)
  }
}

export const createDatabaseCommand
  = 'createdb --owner=USER --template=template0 --encoding=UTF8 --locale=C.UTF-8 NAME'

/**
 * Rejects an empty database whose locale only knows the letters A to Z: search keys would lose all other letters, and
 * books their authors. If the database already has readers, Ruvo starts anyway and logs a warning. `explainStartError`
 * names the database before the error, which therefore begins with "its".
 */
async function checkLocale(tx: Db) {
  if (await knowsCyrillicLetters(tx)) return

  const problem = 'its locale knows no letters but A to Z, and books lose authors in Cyrillic, Greek or Japanese'
  if (!await hasReaders(tx)) throw new Error(`${problem}. Make another one: ${createDatabaseCommand}`)
  console.error(`This database should be replaced: ${problem}. Run \`npm run backup\`, and \`npm run restore\` into one made with: ${createDatabaseCommand}`)
}

async function knowsCyrillicLetters(tx: Db): Promise<boolean> {
  // Only databases in UTF-8 can make a Cyrillic letter. All others fail the test with a space.
  const [cyrillicLetter, space] = ['я'.charCodeAt(0), ' '.charCodeAt(0)]
  const testCharacter = sql`
    chr(case getdatabaseencoding() when 'UTF8' then ${cyrillicLetter}::int else ${space}::int end)`
  const result = await firstRow<{ isLetter: boolean }>(tx, sql`select ${testCharacter} ~ '[[:alnum:]]' as "isLetter"`)
  return result?.isLetter ?? false
}

async function hasReaders(tx: Db): Promise<boolean> {
  const users = await firstRow<{ exists: boolean }>(tx, sql`select to_regclass('users') is not null as exists`)
  return !!users?.exists && await firstRow(tx, sql`select from users limit 1`) !== undefined
}

async function runScript(tx: Db, { name, text, hash }: Script) {
  for (const statement of text.split('--> statement-breakpoint')) await tx.execute(sql.raw(statement))
  await tx.execute(sql`insert into applied_scripts (name, hash) values (${name}, ${hash})
    on conflict (name) do update set hash = excluded.hash`)
}

/** Marks Ruvo's functions, since operators may add their own. Existing databases contain this text, so keep it. */
const mark = 'Made by Ruvo, which drops it and makes it anew.'

async function markFunctions(tx: Db, scripts: Script[]) {
  const functionDefinition = /^create or replace function (\w+)/gm
  const names = scripts.flatMap(({ text }) => [...text.matchAll(functionDefinition)].map(([, name]) => name))
  for (const name of names) await tx.execute(sql.raw(`comment on function ${name} is '${mark}'`))
}

/** Drops Ruvo's functions and the triggers that call them. */
async function dropFunctions(tx: Db) {
  const [functions] = await rows<{ names: string | null }>(tx, sql`
    select string_agg(oid::regprocedure::text, ', ') as names from pg_proc where obj_description(oid, 'pg_proc') = ${mark}`)
  if (functions?.names) await tx.execute(sql.raw(`drop function ${functions.names} cascade`))
}
