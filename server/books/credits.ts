/*
 * Resolves credited names to author ids, then writes one link per work and author. A name is
 * reduced to a key, which is looked up among the known spellings and authors. Keys without a match
 * are compared by normalized name with authors of the same surname, and what is still unmatched
 * becomes a new author. New authors are inserted before the links that refer to them.
 */
import { randomUUID } from 'node:crypto'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { sqlArray, rows, type Db } from '../db'
import { authors, workAuthors } from '../db/schema'
import { insertMany } from '../db/write'
import { possibleSurnames, normalizeName } from './sameBook'

/** Links works to their authors, and adds authors that are missing. The names must be in credit order. */
export async function creditAuthors(tx: Db, works: { workId: Id, names: string[] }[]) {
  const authorIds = await findOrAddAuthors(tx, works.flatMap(({ names }) => names))
  // Two names of one work can resolve to the same author, so ids are deduplicated before places
  // are numbered. Ids a, a, b give a place 0 and b place 1. Names without an id take no place.
  await insertMany(tx, workAuthors, works.flatMap(({ workId, names }) =>
    [...new Set(names.flatMap(name => authorIds.get(name) ?? []))]
      .map((authorId, place) => ({ workId, authorId, place }))))
}

/** Returns the author's id for each name. Adds unknown authors, but not "J.K. Rowling" if "Rowling, JK" is known. */
async function findOrAddAuthors(tx: Db, names: string[]): Promise<Map<string, Id>> {
  const credits = await rows<Credit>(tx, sql`
    select name, author_key(name) as key from unnest(${sqlArray([...new Set(names)], 'text')}) as name
    where author_key(name) <> ''`)
  const keys = sqlArray(credits.map(({ key }) => key), 'text')
  const knownAuthors = await rows<KnownAuthor>(tx, sql`
    select author_id as id, key from author_spellings where key = any(${keys})
    union all select id, key from authors where key = any(${keys})`)
  const knownIds = new Map(knownAuthors.map(({ id, key }) => [key, id]))
  const similarOrNewIds = await findSimilarOrAddAuthors(tx, credits.filter(({ key }) => !knownIds.has(key)))
  return new Map(credits.flatMap(({ name, key }) => {
    const id = knownIds.get(key) ?? similarOrNewIds.get(key)
    return id ? [[name, id]] : []
  }))
}

interface Credit { name: string, key: string }
interface KnownAuthor { id: Id, key: string }

async function findSimilarOrAddAuthors(tx: Db, credits: Credit[]): Promise<Map<string, Id>> {
  const idsByKey = new Map<string, Id>()
  const surnames = [...new Set(credits.flatMap(({ key }) => possibleSurnames(key)))]
  // The pattern strips everything up to the last space, so a key "ann lee" is compared as "lee".
  const authorsWithSameSurname = await rows<KnownAuthor>(tx, sql`
    select id, key from authors where regexp_replace(key, '^.* ', '') = any(${sqlArray(surnames, 'text')})`)
  const idsByNormalizedName = new Map(authorsWithSameSurname.map(({ id, key }) => [normalizeName(key), id]))
  const newAuthors: (typeof authors.$inferInsert)[] = []
  for (const { name, key } of credits) {
    const normalizedName = normalizeName(key)
    const similarAuthorId = idsByNormalizedName.get(normalizedName)
    const id = similarAuthorId ?? randomUUID()
    if (!similarAuthorId) newAuthors.push({ id, name, key })
    // Storing the id here lets a later credit in the same batch find it. Two similar unknown names
    // thus share one new author, which keeps the first one's name and key.
    idsByNormalizedName.set(normalizedName, id)
    idsByKey.set(key, id)
  }
  await insertMany(tx, authors, newAuthors)
  return idsByKey
}
