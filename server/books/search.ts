import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Book, Id, SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import { firstRow, jsonList, JsonText, list, rows, type Db } from '../db'
import { works } from '../db/schema'
import { bookRecord, readerCount, seenBy, type Viewer } from '../records/books'

interface Findings {
  ids: Id[]
  /** A corrected text that has results, for a search that has none. */
  suggestion: string | null
}

const nothing: Findings = { ids: [], suggestion: null }

/** Looks through the own catalogue: by number, by words, and when nothing has them, by what sounds alike. */
export async function findWorks(db: Db, query: SearchQuery): Promise<Findings> {
  if (isValidIsbn(query.q)) return { ...nothing, ids: await byIsbn(db, query.q) }

  // The database knows how a text is compared.
  const key = (await firstRow<{ key: string }>(db, sql`select search_key(${query.q}) as key`))?.key
  if (!key) return nothing
  const ids = await byWords(db, key, query)
  return ids.length ? { ...nothing, ids } : bySound(db, key, query)
}

/** A number names one book, whatever the filters say. */
async function byIsbn(db: Db, isbn: string): Promise<Id[]> {
  const found = await rows<{ id: Id }>(db, sql`
    select work_id as id from editions where isbn13 = ${isbnForms(isbn).isbn13} limit 1`)
  return found.map(work => work.id)
}

// Among works that fit equally well, more readers come first. Counting them for every title with "the" would take long.
const mostCandidates = 500

async function byWords(db: Db, key: string, query: SearchQuery): Promise<Id[]> {
  const has = (pattern: string) => sql`search_text like ${`%${pattern}%`}`
  const words = [...new Set(key.split(' '))].map(word => has(` ${word}`))
  const found = await rows<{ id: Id }>(db, sql`
    with candidates as materialized (
      select id, first_published, case
        when ${has(`| ${key} |`)} then 1
        when ${has(`| ${key}`)} then 2
        when ${has(`~ ${key} ~`)} then 3
        when ${has(`~% ${key}`)} then 4
        else 5 end as rank
      from works where ${sql.join(words, sql` and `)} ${filters(query)}
      order by rank, length(title_key) limit ${mostCandidates}
    )
    select id from candidates order by rank, ${readerCount(sql`candidates.id`)} desc, first_published, id
    limit ${query.limit}`)
  return found.map(work => work.id)
}

function filters({ genre, lang }: SearchQuery): SQL {
  return sql`
    ${genre ? sql`and ${genre} = any(genres)` : sql``}
    ${lang ? sql`and (languages = '{}' or languages && ${list(lang, 'text')})` : sql``}`
}

/** Those of some works that pass the filters of a search, in the same order. */
export async function fitting(db: Db, ids: Id[], query: SearchQuery): Promise<Id[]> {
  const fit = await rows<{ id: Id }>(db, sql`
    select id from works where id = any(${list(ids, 'uuid')}) ${filters(query)}
    order by array_position(${list(ids, 'uuid')}, id)`)
  return fit.map(work => work.id)
}

interface Alike { id: Id, title: string, likeness: number }

/** A likeness from which a text counts as the one that was meant. Below it, it is only suggested. */
const surelyMeant = 0.5

async function bySound(db: Db, key: string, query: SearchQuery): Promise<Findings> {
  const alike = await rows<Alike>(db, sql`
    with candidates as materialized (
      select id, title, first_published, word_similarity(${key}, search_text) as likeness
      from works where ${key} <% search_text ${filters(query)}
      order by likeness desc limit ${mostCandidates}
    )
    select id, title, likeness from candidates
    order by likeness desc, ${readerCount(sql`candidates.id`)} desc, first_published, id limit ${query.limit}`)
  const [best] = alike
  if (!best) return nothing
  if (best.likeness < surelyMeant) return { ids: [], suggestion: best.title }
  return { ...nothing, ids: alike.filter(work => work.likeness > best.likeness * 0.8).map(work => work.id) }
}

/** The works with these ids, in their order, as the reader sees them. */
export async function searchResponse(
  db: Db, reader: Viewer, { ids, suggestion }: Findings, pending: boolean,
): Promise<JsonText<SearchResponse>> {
  const results = await jsonList<Book>(db, sql`
    select ${bookRecord} as record from works ${seenBy(reader)}
    where ${works.id} = any(${list(ids, 'uuid')})
    order by array_position(${list(ids, 'uuid')}, ${works.id})`)
  return new JsonText(`{"results":${results.text},"suggestion":${JSON.stringify(suggestion)},"pending":${pending}}`)
}
