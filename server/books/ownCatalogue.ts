import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Book, Id, SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import { firstRow, queryJsonList, JsonText, sqlArray, rows, type Db } from '../db'
import { bookRecordWithTitle, readerCount, viewerJoins, titleForViewer, titleJoins, type Viewer } from '../records/bookRecords'
import { fuzzyMatch, type Tolerance } from './fuzzyMatch'
import { languageOfIsbn, searchResultTitle } from './shownTitle'
import {
  numberSpellings, spellingVariants, seriesIn, withoutFillers, withoutArticle, withoutElided, withoutLeadingFillers,
} from './spellingVariants'
import { withAvoidedTopics } from './warnings'

export interface CatalogueMatches {
  ids: Id[]
  /** They have the number, or all the words, and don't only sound alike. */
  areExact: boolean
  /** A corrected text that has results, for a search that has none. */
  suggestion: string | null
  /** The series that was meant by a text with little words before it, or with the number of a volume. */
  series?: string
}

export const noMatches: CatalogueMatches = { ids: [], areExact: false, suggestion: null }

/** Looks through the own catalogue: by number, by words, and when nothing has them, by what is alike. */
export async function findWorks(db: Db, reader: Viewer, query: SearchQuery): Promise<CatalogueMatches> {
  if (isValidIsbn(query.q)) return findByIsbn(db, query.q)

  type Keys = Record<'key' | 'name' | 'bare' | 'barest' | 'short', string>
  // The database knows how a text is compared.
  const keys = await firstRow<Keys>(db, sql`
    select search_key(${query.q}) as key, search_key(${withoutLeadingFillers(query.q)}) as name,
      search_key(${withoutFillers(query.q)}) as bare, search_key(${withoutElided(withoutFillers(query.q))}) as barest,
      search_key(without_subtitle(${query.q})) as short`)
  if (!keys?.key) return noMatches
  const { key, name: possibleSeries, bare: withoutFillerWords, barest: withoutElisions, short: withoutSubtitle } = keys
  const series = await findSeriesName(db, key, possibleSeries)
  const words = [...new Set(key.split(' '))].map(word => [word])
  const exactIds = series
    ? await findByCondition(db, reader, [key, series], query, hasWholeWords(series))
    : await findByCondition(db, reader, [key], query, hasWords(words))
  if (exactIds.length) return { ids: exactIds, areExact: true, suggestion: null, series }

  const volumes = await findVolumes(db, reader, key, possibleSeries, query)
  if (volumes) return volumes

  const titles = [withoutArticle(key), ...withoutSubtitle ? [withoutSubtitle] : []]
  const conditions = [
    ...titles.map(title => searchTextHas(`| ${title} |`)),
    ...spellingVariants(key, withoutFillerWords).map(hasWords),
    ...withoutElisions === withoutFillerWords ? [] : [hasWholeWords(withoutElisions)],
  ]
  const variantIds = await findByCondition(
    db, reader, [...new Set([withoutFillerWords, withoutElisions])], query, sql`(${sql.join(conditions, sql` or `)})`)
  return variantIds.length ? { ...noMatches, ids: variantIds } : findSimilarWords(db, key, withoutFillerWords, query)
}

const searchTextHas = (pattern: string) => sql`search_text like ${`%${pattern}%`}`

/** Each of some words, or one of the forms of a number. Only words may be typed in part. */
function hasWords(words: string[][]): SQL {
  const conditions = words.map(forms => {
    const isNumber = forms.length > 1
    const patterns = forms.map(form => isNumber ? ` ${form} ` : ` ${form}`)
    return sql`(${sql.join(patterns.map(searchTextHas), sql` or `)})`
  })
  return sql`(${sql.join(conditions, sql` and `)})`
}

/** A long word may be typed in part. With a short one that would be too many, and nobody would ask outside. */
function hasWholeWords(text: string): SQL {
  const conditions = text.split(' ').map(word => word.length > 4
    ? searchTextHas(` ${word}`)
    : sql`(${searchTextHas(` ${word} `)} or search_text like ${`% ${word}`})`)
  return sql`(${sql.join(conditions, sql` and `)})`
}

/** The series of which somebody speaks with little words before its `name`: El de Harry Potter, the Narnia. */
export async function findSeriesName(db: Db, key: string, possibleSeries: string): Promise<string | undefined> {
  if (possibleSeries === key || await isSeries(db, key)) return undefined
  return await isSeries(db, possibleSeries) ? possibleSeries : undefined
}

/** Whether an author has several of the works that are known by a name: many have written of a girl or a house. */
async function isSeries(db: Db, name: string): Promise<boolean> {
  return Boolean(await firstRow(db, sql`
    select from (
      select count(*) as works from works
      where ${searchTextHas(` ${name} `)} and split_part(search_text, '~', 1) like ${`% ${name} %`} group by byline
    ) by_author
    having max(works) > 1 and max(works) * 4 >= sum(works)`))
}

/** Harry Potter 4: the whole series, if it is one. */
async function findVolumes(
  db: Db, reader: Viewer, key: string, possibleSeries: string, query: SearchQuery,
): Promise<CatalogueMatches | null> {
  const seriesKey = seriesIn(key)
  if (!seriesKey) return null
  const series = await findSeriesName(db, seriesKey, seriesIn(possibleSeries) ?? seriesKey) ?? seriesKey
  const ids = await findByCondition(db, reader, [series], query, searchTextHas(` ${series}`))
  const areVolumes = await firstRow(db, sql`select where names_series(${series}, ${sqlArray(ids, 'uuid')})`)
  return areVolumes ? { ...noMatches, ids, series } : null
}

/**
 * A number that only a reader has typed may be another book's. And the outside catalogue may know what stands on the
 * cover of an edition, when nobody has asked it for that one yet.
 */
async function findByIsbn(db: Db, isbn: string): Promise<CatalogueMatches> {
  const language = languageOfIsbn(isbn)
  const edition = await firstRow<{ id: Id, isKnown: boolean }>(db, sql`
    select work_id as id,
      not typed and (language is not null or ${language}::text is null or titles ->> ${language} is not null) as "isKnown"
    from editions join works on works.id = work_id where isbn13 = ${isbnForms(isbn).isbn13}`)
  return edition ? { ...noMatches, ids: [edition.id], areExact: edition.isKnown } : noMatches
}

// Among works that fit equally well, more readers come first. Counting them for every title with "the" would take long.
const maxCandidates = 200

/** The works that fit a condition. Those come first that fit the first key best, then the next. */
async function findByCondition(
  db: Db, reader: Viewer, keys: string[], query: SearchQuery, condition: SQL,
): Promise<Id[]> {
  // With `offset 0` a title is worked out once, and not again wherever it is mentioned.
  const works = await rows<{ id: Id }>(db, sql`
    with candidates as materialized (
      select id, ${roughRank(keys)} as rough_rank from works where ${condition} ${filters(query)}
      order by rough_rank, length(title_key) limit ${maxCandidates}
    )
    select id from (
      select *, ${exactRank(keys)} as rank from (
        select *, case title when main_title then title_key else search_key(title) end as shown_key from (
          select works.id, first_published, 'sequel' = any(tags) as is_sequel, search_text, title_key,
            works.title as main_title, ${titleForViewer} as title
          from candidates join works using (id) ${titleJoins(reader)}
          offset 0
        ) titled
        offset 0
      ) keyed
    ) ranked
    order by rank, ${readerCount(sql`ranked.id`)} desc, first_published, is_sequel, id
    limit ${query.limit}`)
  return works.map(work => work.id)
}

const roughRank = ([key = '', ...others]: string[]): SQL => sql`case
  when ${searchTextHas(`| ${key}`)} then case when ${searchTextHas(`| ${key} |`)} then 1 else 2 end
  when ${searchTextHas(`~% ${key}`)} then case when ${searchTextHas(`~ ${key} ~`)} then 3 else 4 end
  else 5 ${others.length ? sql`+ ${roughRank(others)}` : sql``} end`

/** How well a text fits a work. What the reader sees counts for more than its titles in other languages. */
const exactRank = ([key = '', ...others]: string[]): SQL => sql`case
  when shown_key = ${key} then 1
  when ${searchTextHas(`| ${key} |`)} then 2
  when shown_key like ${`${key} %`} then 3
  when shown_key like ${`${key}%`} then 4
  when ${searchTextHas(`~ ${key} ~`)} then 5
  when ${searchTextHas(`~% ${key}`)} then 6
  when ' ' || shown_key like ${`% ${key}%`}
    and (title !~ '[''’]' or ' ' || search_key(${titleWithSplitElisions}) like ${`% ${key}%`}) then 7
  when ${searchTextHas(`| ${key}`)} then 8
  else 9 ${others.length ? sql`+ ${exactRank(others)}` : sql``} end`

/** D'une vie has no word "dune". */
const titleWithSplitElisions = sql`regexp_replace(title, '\\m(\\w{1,2})[''’]', '\\1 ', 'g')`

/** An ISBN names one book, whatever the filters say. */
function filters({ q, genre, lang }: SearchQuery): SQL {
  return isValidIsbn(q) ? sql`` : sql`
    ${genre ? sql`and ${genre} = any(genres)` : sql``}
    ${lang ? sql`and (languages = '{}' or languages && ${sqlArray(lang, 'text')})` : sql``}`
}

/** Those of some works that pass the filters of a search, in the same order. */
export async function filterWorks(db: Db, ids: Id[], query: SearchQuery): Promise<Id[]> {
  const matchingWorks = await rows<{ id: Id }>(db, sql`
    select id from works where id = any(${sqlArray(ids, 'uuid')}) ${filters(query)}
    order by array_position(${sqlArray(ids, 'uuid')}, id)`)
  return matchingWorks.map(work => work.id)
}

interface Candidate { id: Id, searchText: string }

/** Each word of the text resembles one of the same work. When that takes much good will, it is only suggested. */
async function findSimilarWords(
  db: Db, key: string, keyWithoutFillers: string, query: SearchQuery,
): Promise<CatalogueMatches> {
  const candidates = await rows<Candidate>(db, sql`
    with candidates as materialized (
      select id, search_text, first_published from works
      where ${sql.join(keyWithoutFillers.split(' ').map(mayHaveSimilarWord), sql` and `)} ${filters(query)}
      order by word_similarity(${keyWithoutFillers}, search_text) desc limit ${maxCandidates}
    )
    select id, search_text as "searchText" from candidates
    order by ${readerCount(sql`candidates.id`)} desc, first_published, id`)
  const findMatches = (tolerance: Tolerance) => candidates
    .flatMap(({ id, searchText }) => {
      const match = fuzzyMatch(keyWithoutFillers, searchText, tolerance)
      return match ? [{ id, ...match }] : []
    })
    .sort((a, b) => a.wrongLetters - b.wrongLetters)
  const ids = findMatches(4).slice(0, query.limit).map(work => work.id)
  if (ids.length) return { ...noMatches, ids }
  const [bestMatch] = findMatches(3)
  if (!bestMatch) return noMatches
  return { ...noMatches, suggestion: key.split(' ').map(word => bestMatch.corrections.get(word) ?? word).join(' ') }
}

/**
 * What a work with a word like this one surely passes, and an index answers: one wrong letter leaves the beginning of a
 * word or its end as it is, and `jrr` stands there as `j r r`.
 */
function mayHaveSimilarWord(word: string): SQL {
  const forms = numberSpellings(word)
  if (forms.length > 1) return hasWords([forms])
  const middle = Math.floor(word.length / 2)
  // Two swapped letters may lie on both sides of the middle.
  const patterns = word.length > 4
    ? [`% ${word.slice(0, middle)}%`, `%${word.slice(middle + 1)} %`] : [`% ${[...word].join(' ')} %`]
  const matchesPattern = sql.join(patterns.map(pattern => sql`search_text like ${pattern}`), sql` or `)
  return sql`(${word} <% search_text or ${matchesPattern})`
}

/** The works that a text has found, in their order, as the reader sees them. */
export async function searchResponse(
  db: Db, reader: Viewer, text: string, { ids, suggestion, series }: CatalogueMatches, pending: boolean,
): Promise<JsonText<SearchResponse>> {
  const book = bookRecordWithTitle(searchResultTitle(series ?? text, ids))
  const results = await queryJsonList<Book>(db, sql`
    select ${withAvoidedTopics(book, reader)} as record from works ${viewerJoins(reader)}
    where works.id = any(${sqlArray(ids, 'uuid')})
    order by array_position(${sqlArray(ids, 'uuid')}, works.id)`)
  return new JsonText(`{"results":${results.text},"suggestion":${JSON.stringify(suggestion)},"pending":${pending}}`)
}
