import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import { firstRow, rows, type Database, type Db } from './index'

const databaseFolder = new URL('.', import.meta.url)

interface Script { name: string, text: string, hash: string }

async function readScript(name: string): Promise<Script> {
  // Some systems end the lines of a checked-out file in their own way.
  const text = (await readFile(new URL(name, databaseFolder), 'utf8')).replaceAll('\r\n', '\n')
  return { name, text, hash: createHash('sha256').update(text).digest('hex') }
}

async function readMigrations(): Promise<Script[]> {
  const names = (await readdir(new URL('migrations/', databaseFolder))).filter(name => name.endsWith('.sql')).sort()
  return Promise.all(names.map(name => readScript(`migrations/${name}`)))
}

/**
 * Brings a database to the form that this version needs. Of several servers that start together one does the work.
 *
 * A function or trigger could hold on to a column that a migration changes. So all of them go before, and come back
 * after it; then what they keep is filled anew, since the rule or the rows that it follows from may have changed.
 */
export async function migrate({ db }: Database) {
  const migrations = await readMigrations()
  const functionScripts = await Promise.all(['sql/functions.sql', 'sql/triggers.sql', 'sql/fill.sql'].map(readScript))

  await db.transaction(async tx => {
    await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo migrations'))`)
    await tx.execute(sql`set local client_min_messages = warning`)
    const applied = await loadAppliedScripts(tx)
    requireKnownMigrations(migrations, applied)
    await checkLocale(tx)
    const missingMigrations = migrations.filter(({ name }) => !applied.has(name))
    const functionsAreCurrent = functionScripts.every(({ name, hash }) => applied.get(name) === hash)
    if (!missingMigrations.length && functionsAreCurrent) return

    await dropFunctions(tx)
    for (const script of [...missingMigrations, ...functionScripts]) await runScript(tx, script)
    // Without functions until now, its rows have come from a backup.
    if (!applied.has('sql/functions.sql')) await runScript(tx, await readScript('sql/keys.sql'))
    await markFunctions(tx, functionScripts)
  })
}

/** Makes the tables as these migrations left them, without functions and triggers. `migrate` does the rest. */
export async function makeTables(tx: Db, applied: Map<string, string>) {
  const migrations = await readMigrations()
  requireKnownMigrations(migrations, applied)
  await loadAppliedScripts(tx)
  await checkLocale(tx)
  for (const script of migrations.filter(({ name }) => applied.has(name))) await runScript(tx, script)
}

/** What has made this database, with a hash of each text. */
export async function loadAppliedScripts(tx: Db): Promise<Map<string, string>> {
  await tx.execute(sql`create extension if not exists pg_trgm`)
  await tx.execute(sql`create extension if not exists unaccent`)
  await tx.execute(sql`create table if not exists applied_scripts (name text primary key, hash text not null)`)
  const scripts = await rows<{ name: string, hash: string }>(tx, sql`select name, hash from applied_scripts`)
  return new Map(scripts.map(({ name, hash }) => [name, hash]))
}

/** A migration that has been released never changes and never goes. */
function requireKnownMigrations(migrations: Script[], applied: Map<string, string>) {
  const known = new Map(migrations.map(({ name, hash }) => [name, hash]))
  for (const [name, hash] of applied) {
    if (!name.startsWith('migrations/') || known.get(name) === hash) continue
    throw new Error(known.has(name)
      ? `These data were made with another ${name}. Take back what has changed in that file, and add a new one.`
      : 'These data come from a newer version of Ruvo. Start that one.')
  }
}

/**
 * With the locale C, a PostgreSQL server knows no letters but A to Z: whoever writes in others would have no name, and
 * their books no author. A database with readers stays open to them all the same.
 */
async function checkLocale(tx: Db) {
  const asciiDatabase = await firstRow<{ hasUsers: boolean }>(tx, sql`
    select to_regclass('users') is not null as "hasUsers"
    where chr(case getdatabaseencoding() when 'UTF8' then ${'я'.charCodeAt(0)}::int else 32 end) !~ '[[:alnum:]]'`)
  if (!asciiDatabase) return
  const problem = 'its locale knows no letters but A to Z, and books lose authors in Cyrillic, Greek or Japanese'
  const createCommand = 'createdb --owner=USER --template=template0 --encoding=UTF8 --locale=C.UTF-8 NAME'
  const isEmpty = !asciiDatabase.hasUsers || !await firstRow(tx, sql`select from users limit 1`)
  if (isEmpty) throw new Error(`${problem}. Make another one: ${createCommand}`)
  console.error(`This database should be replaced: ${problem}. Run \`npm run backup\`, and \`npm run restore\` into one made with: ${createCommand}`)
}

async function runScript(tx: Db, { name, text, hash }: Script) {
  for (const statement of text.split('--> statement-breakpoint')) await tx.execute(sql.raw(statement))
  await tx.execute(sql`insert into applied_scripts (name, hash) values (${name}, ${hash})
    on conflict (name) do update set hash = excluded.hash`)
}

/** Tells our functions from those that an operator has added. Databases carry it: it never changes. */
const mark = 'Made by Ruvo, which drops it and makes it anew.'

async function markFunctions(tx: Db, scripts: Script[]) {
  const names = scripts.flatMap(({ text }) => [...text.matchAll(/^create or replace function (\w+)/gm)].map(found => found[1]))
  for (const name of names) await tx.execute(sql.raw(`comment on function ${name} is '${mark}'`))
}

/** With the triggers that call them. */
async function dropFunctions(tx: Db) {
  const [functions] = await rows<{ names: string | null }>(tx, sql`
    select string_agg(oid::regprocedure::text, ', ') as names from pg_proc where obj_description(oid, 'pg_proc') = ${mark}`)
  if (functions?.names) await tx.execute(sql.raw(`drop function ${functions.names} cascade`))
}
