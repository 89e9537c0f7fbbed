import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Book, Id, SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import { firstRow, jsonList, JsonText, list, rows, type Db } from '../db'
import { bookCalled, readerCount, seenBy, type Viewer } from '../records/bookRecords'
import { resemblance, type Tolerance } from './alike'
import { titleFor } from './shownTitle'
import { withAvoided } from './warnings'

interface Findings {
  ids: Id[]
  /** They have the number, or all the words, and don't only sound alike. */
  areMeant: boolean
  /** A corrected text that has results, for a search that has none. */
  suggestion: string | null
}

export const nothing: Findings = { ids: [], areMeant: false, suggestion: null }

/** Looks through the own catalogue: by number, by words, and when nothing has them, by what sounds alike. */
export async function findWorks(db: Db, query: SearchQuery): Promise<Findings> {
  if (isValidIsbn(query.q)) return byIsbn(db, query.q)

  // The database knows how a text is compared.
  const key = (await firstRow<{ key: string }>(db, sql`select search_key(${query.q}) as key`))?.key
  if (!key) return nothing
  const ids = await byWords(db, key, query)
  return ids.length ? found(ids) : bySound(db, key, query)
}

const found = (ids: Id[]): Findings => ({ ...nothing, ids, areMeant: ids.length > 0 })

/** A number that only a reader has typed may be another book's. */
async function byIsbn(db: Db, isbn: string): Promise<Findings> {
  const edition = await firstRow<{ id: Id, typed: boolean }>(db, sql`
    select work_id as id, typed from editions where isbn13 = ${isbnForms(isbn).isbn13}`)
  return edition ? { ...nothing, ids: [edition.id], areMeant: !edition.typed } : nothing
}

// Among works that fit equally well, more readers come first. Counting them for every title with "the" would take long.
const mostCandidates = 500

async function byWords(db: Db, key: string, query: SearchQuery): Promise<Id[]> {
  const has = (pattern: string) => sql`search_text like ${`%${pattern}%`}`
  const words = [...new Set(key.split(' '))].map(word => has(` ${word}`))
  const works = await rows<{ id: Id }>(db, sql`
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
  return works.map(work => work.id)
}

/** An ISBN names one book, whatever the filters say. */
function filters({ q, genre, lang }: SearchQuery): SQL {
  return isValidIsbn(q) ? sql`` : sql`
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

interface Candidate { id: Id, searchText: string }

/** Each word of the text resembles one of the same work. When that takes much good will, it is only suggested. */
async function bySound(db: Db, key: string, query: SearchQuery): Promise<Findings> {
  const candidates = await rows<Candidate>(db, sql`
    with candidates as materialized (
      select id, search_text, first_published from works
      where ${sql.join(key.split(' ').map(mayHave), sql` and `)} ${filters(query)}
      order by word_similarity(${key}, search_text) desc limit ${mostCandidates}
    )
    select id, search_text as "searchText" from candidates
    order by ${readerCount(sql`candidates.id`)} desc, first_published, id`)
  const alike = (tolerance: Tolerance) => candidates
    .flatMap(({ id, searchText }) => {
      const how = resemblance(key, searchText, tolerance)
      return how ? [{ id, ...how }] : []
    })
    .sort((a, b) => a.wrong - b.wrong)
  const ids = alike(4).slice(0, query.limit).map(work => work.id)
  return ids.length ? { ...nothing, ids } : { ...nothing, suggestion: alike(3)[0]?.text ?? null }
}

/**
 * What a work with a word like this one surely passes, and an index answers: one wrong letter leaves the beginning of a
 * word or its end as it is, and `jrr` stands there as `j r r`.
 */
function mayHave(word: string): SQL {
  const half = Math.floor(word.length / 2)
  const patterns = [
    `% ${[...word].join(' ')} %`,
    // Two swapped letters may lie on both sides of the middle.
    ...word.length > 4 ? [`% ${word.slice(0, half)}%`, `%${word.slice(half + 1)} %`] : [],
  ]
  const like = sql.join(patterns.map(pattern => sql`search_text like ${pattern}`), sql` or `)
  return sql`(${word} <% search_text or ${like})`
}

/** The works that a text has found, in their order, as the reader sees them. */
export async function searchResponse(
  db: Db, reader: Viewer, text: string, { ids, suggestion }: Findings, pending: boolean,
): Promise<JsonText<SearchResponse>> {
  const results = await jsonList<Book>(db, sql`
    select ${withAvoided(bookCalled(titleFor(text, ids)), reader)} as record from works ${seenBy(reader)}
    where works.id = any(${list(ids, 'uuid')})
    order by array_position(${list(ids, 'uuid')}, works.id)`)
  return new JsonText(`{"results":${results.text},"suggestion":${JSON.stringify(suggestion)},"pending":${pending}}`)
}
