import { randomUUID } from 'node:crypto'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { sqlArray, rows, type Db } from '../db'
import { authors, workAuthors } from '../db/schema'
import { insertMany } from '../db/write'
import { possibleSurnames, normalizeName } from './sameBook'

/** Notes who has written works; names stand in credit order. */
export async function creditAuthors(tx: Db, works: { workId: Id, names: string[] }[]) {
  const ids = await knowAuthors(tx, works.flatMap(({ names }) => names))
  await insertMany(tx, workAuthors, works.flatMap(({ workId, names }) =>
    [...new Set(names.flatMap(name => ids.get(name) ?? []))].map((authorId, place) => ({ workId, authorId, place }))))
}

/** Who stands behind each name. Somebody new is added, but J.K. Rowling isn't when `Rowling, JK` is known. */
async function knowAuthors(tx: Db, names: string[]): Promise<Map<string, Id>> {
  const given = await rows<{ name: string, key: string }>(tx, sql`
    select name, author_key(name) as key from unnest(${sqlArray([...new Set(names)], 'text')}) as name
    where author_key(name) <> ''`)
  const known = await rows<Known>(tx, sql`
    select author_id as id, key from author_spellings where key = any(${sqlArray(given.map(({ key }) => key), 'text')})
    union all select id, key from authors where key = any(${sqlArray(given.map(({ key }) => key), 'text')})`)
  const ids = new Map(known.map(({ id, key }) => [key, id]))

  const others = given.filter(({ key }) => !ids.has(key))
  const alike = await writtenAlike(tx, others.map(({ key }) => key))
  const added: (typeof authors.$inferInsert)[] = []
  for (const { name, key } of others) {
    const id = alike.get(normalizeName(key)) ?? randomUUID()
    if (!alike.has(normalizeName(key))) added.push({ id, name, key })
    alike.set(normalizeName(key), id)
    ids.set(key, id)
  }
  await insertMany(tx, authors, added)
  return new Map(given.flatMap(({ name, key }) => ids.has(key) ? [[name, ids.get(key)!]] : []))
}

interface Known { id: Id, key: string }

/** Authors whose names may have the same words, by the one form of all ways to write a name. */
async function writtenAlike(tx: Db, keys: string[]): Promise<Map<string, Id>> {
  const near = await rows<Known>(tx, sql`
    select id, key from authors where regexp_replace(key, '^.* ', '') = any(${sqlArray([...new Set(keys.flatMap(possibleSurnames))], 'text')})`)
  return new Map(near.map(({ id, key }) => [normalizeName(key), id]))
}
