import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import type { Database, Db } from './index'

const here = new URL('.', import.meta.url)

interface Script { name: string, text: string, hash: string, repeatable: boolean }

async function read(name: string, repeatable: boolean): Promise<Script> {
  const text = await readFile(new URL(name, here), 'utf8')
  return { name, text, repeatable, hash: createHash('sha256').update(text).digest('hex') }
}

/** Functions first, since indexes use them; then the migrations in their order; then what hangs on the tables. */
async function scripts(): Promise<Script[]> {
  const migrations = (await readdir(new URL('migrations/', here))).filter(name => name.endsWith('.sql')).sort()
  return Promise.all([
    read('sql/functions.sql', true),
    ...migrations.map(name => read(`migrations/${name}`, false)),
    read('sql/triggers.sql', true),
  ])
}

/** Brings a database to the form that this version needs. Of several servers that start together one does the work. */
export async function migrate({ db }: Database) {
  await db.transaction(async tx => {
    await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo migrations'))`)
    await tx.execute(sql`set local client_min_messages = warning`)
    await tx.execute(sql`create table if not exists applied_scripts (name text primary key, hash text not null)`)
    const { rows } = await tx.execute<{ name: string, hash: string }>(sql`select name, hash from applied_scripts`)
    const applied = new Map(rows.map(row => [row.name, row.hash]))

    for (const script of await scripts()) {
      const hash = applied.get(script.name)
      if (hash === script.hash) continue
      if (hash && !script.repeatable) {
        throw new Error('This database was made by an unreleased version of Ruvo. Start with an empty one.')
      }
      await apply(tx, script)
    }
  })
}

async function apply(tx: Db, { name, text, hash }: Script) {
  for (const statement of text.split('--> statement-breakpoint')) await tx.execute(sql.raw(statement))
  await tx.execute(sql`insert into applied_scripts (name, hash) values (${name}, ${hash})
    on conflict (name) do update set hash = excluded.hash`)
}
