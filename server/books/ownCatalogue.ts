import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Book, Id, SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import { firstRow, queryJsonList, JsonText, sqlArray, rows, type Db } from '../db'
import { requireFound } from '../http/errors'
import { bookRecordWithTitle, readerCount, viewerJoins, titleForViewer, titleJoins, type Viewer } from '../records/bookRecords'
import { fuzzyMatch, type Tolerance } from './fuzzyMatch'
import { languageOfIsbn, searchResultTitle } from './shownTitle'
import {
  numberSpellings, spellingVariants, seriesIn, withoutFillers, withoutArticle, withoutElided, withoutLeadingFillers,
} from './spellingVariants'
import { withAvoidedTopics } from './warnings'

export interface CatalogueMatches {
  ids: Id[]
  /** Whether a work has the searched ISBN, or all searched words, and not only similar ones or those of its series. */
  areExact: boolean
  /** A corrected text that has results, if the search has none. */
  suggestion: string | null
  /** The name of the series, if the searched text also has small words before it or the number of a volume. */
  series?: string
}

export const noMatches: CatalogueMatches = { ids: [], areExact: false, suggestion: null }

/** Searches Ruvo's own catalogue by ISBN or by words. If no work has all words, it tries similar ones. */
export async function findWorks(db: Db, reader: Viewer, query: SearchQuery): Promise<CatalogueMatches> {
  if (isValidIsbn(query.q)) return findByIsbn(db, query.q)

  const keys = await loadSearchKeys(db, query.q)
  if (!keys.key) return noMatches
  const wordMatches = await findWorksByWords(db, reader, query, keys)
  if (wordMatches?.areExact) return wordMatches
  const otherMatches = await findVolumes(db, reader, query, keys)
    ?? await findWorksByTitleVariants(db, reader, query, keys)
    ?? await findMisspelledWorks(db, query, keys)
  if (!wordMatches) return otherMatches
  // The words only match because of the names of series, so titles and authors in another spelling come first.
  const ids = [...new Set([...otherMatches.ids, ...wordMatches.ids])].slice(0, query.limit)
  return { ...wordMatches, ids }
}

type SearchKeys = Record<'key' | 'possibleSeries' | 'withoutFillerWords' | 'withoutElisions' | 'withoutSubtitle', string>

/** Normalizes a searched text in the same way as the titles in the database, with and without some of its words. */
async function loadSearchKeys(db: Db, text: string): Promise<SearchKeys> {
  const textWithoutFillers = withoutFillers(text)
  return requireFound(await firstRow<SearchKeys>(db, sql`
    select search_key(${text}) as key, search_key(${withoutLeadingFillers(text)}) as "possibleSeries",
      search_key(${textWithoutFillers}) as "withoutFillerWords",
      search_key(${withoutElided(textWithoutFillers)}) as "withoutElisions",
      search_key(without_subtitle(${text})) as "withoutSubtitle"`))
}

async function findWorksByWords(db: Db, reader: Viewer, query: SearchQuery, { key, possibleSeries }: SearchKeys) {
  const series = await findSeriesName(db, key, possibleSeries)
  const uniqueWords = [...new Set(key.split(' '))]
  const matchesSeriesOrAllWords: SearchCondition = part =>
    series ? hasWholeWords(series, part) : hasWords(uniqueWords.map(word => [word]), part)
  const { ids, isOnlySeries } = await findBestMatches(
    db, reader, query, matchesSeriesOrAllWords, series ? [key, series] : [key])
  return ids.length ? { ids, areExact: !isOnlySeries, suggestion: null, series } : null
}

async function findWorksByTitleVariants(db: Db, reader: Viewer, query: SearchQuery, keys: SearchKeys) {
  const { key, withoutFillerWords, withoutElisions, withoutSubtitle } = keys
  const titleVariants = [withoutArticle(key), withoutSubtitle].filter(Boolean)
  const hasElisions = withoutElisions !== withoutFillerWords
  const matchesAnyVariant: SearchCondition = part => anyOf([
    ...titleVariants.map(title => searchTextHas(`| ${title} |`)),
    ...spellingVariants(key, withoutFillerWords).map(words => hasWords(words, part)),
    ...hasElisions ? [hasWholeWords(withoutElisions, part)] : [],
  ])
  const rankingKeys = [...new Set([withoutFillerWords, withoutElisions])]
  const { ids } = await findBestMatches(db, reader, query, matchesAnyVariant, rankingKeys)
  return ids.length ? { ...noMatches, ids } : null
}

// Patterns for `search_text` begin with the part to search. The names of series come before the first `|`.
const anywhere = '%'
const inTitlesOrAuthors = '%|%'
type SearchedPart = typeof anywhere | typeof inTitlesOrAuthors
type SearchCondition = (part: SearchedPart) => SQL

const searchTextHas = (pattern: string, part: SearchedPart = anywhere) => sql`search_text like ${`${part}${pattern}%`}`
const anyOf = (conditions: SQL[]) => sql`(${sql.join(conditions, sql` or `)})`
const allOf = (conditions: SQL[]) => sql`(${sql.join(conditions, sql` and `)})`

/** Whether a work has all words, each given as a list of spellings. Words may be incomplete, but numbers may not. */
function hasWords(words: string[][], part?: SearchedPart): SQL {
  return allOf(words.map(spellings => {
    const isNumber = spellings.length > 1
    return anyOf(spellings.map(spelling => searchTextHas(isNumber ? ` ${spelling} ` : ` ${spelling}`, part)))
  }))
}

const maxShortWordLength = 4

/** Whether a work has all words. Only long ones may be incomplete, since short ones would match too many works. */
function hasWholeWords(text: string, part: SearchedPart): SQL {
  return allOf(text.split(' ').map(word => {
    const mayBeIncomplete = word.length > maxShortWordLength
    if (mayBeIncomplete) return searchTextHas(` ${word}`, part)
    return sql`(${searchTextHas(` ${word} `, part)} or search_text like ${`${part} ${word}`})`
  }))
}

/** Returns `possibleSeries` (`key` without its first small words) if only that is a series: the Narnia → Narnia. */
export async function findSeriesName(db: Db, key: string, possibleSeries: string): Promise<string | undefined> {
  if (possibleSeries === key || await isSeries(db, key)) return undefined
  return await isSeries(db, possibleSeries) ? possibleSeries : undefined
}

/** The part of `search_text` before the authors. */
const seriesAndTitles = sql`split_part(search_text, '~', 1)`

/**
 * Whether a name is that of a series: one author has several titles with it, and at least a quarter of all of them. The
 * names of imported series only count if at most one title has the same name, usually that of the first volume.
 */
async function isSeries(db: Db, name: string): Promise<boolean> {
  const isInTitle = sql`${seriesAndTitles} like ${`%|% ${name} %`}`
  const isInSeveralTitles = sql`max(titles) > 1 and max(titles) * 4 >= sum(titles)`
  const isImportedSeries = sql`max(works) > 1 and sum(titles) <= 1`
  return Boolean(await firstRow(db, sql`
    select from (
      select count(*) as works, count(*) filter (where ${isInTitle}) as titles from works
      where ${searchTextHas(` ${name} `)} and ${seriesAndTitles} like ${`% ${name} %`} group by byline
    ) by_author
    having ${isInSeveralTitles} or ${isImportedSeries}`))
}

/** Finds all volumes of a series for texts such as "harry potter 4". Returns null if it isn't a series. */
async function findVolumes(db: Db, reader: Viewer, query: SearchQuery, { key, possibleSeries }: SearchKeys) {
  const searchedSeries = seriesIn(key)
  if (!searchedSeries) return null
  const seriesWithoutSmallWords = seriesIn(possibleSeries) ?? searchedSeries
  const series = await findSeriesName(db, searchedSeries, seriesWithoutSmallWords) ?? searchedSeries
  const { ids } = await findBestMatches(db, reader, query, part => searchTextHas(` ${series}`, part), [series])
  const areVolumes = await firstRow(db, sql`
    select from works where id = any(${sqlArray(ids, 'uuid')}) and ${seriesAndTitles} like ${`% ${series}%`}
    group by byline having count(*) > 1`)
  return areVolumes ? { ...noMatches, ids, series } : null
}

/**
 * Finds the work with an ISBN. The match isn't exact if only a reader has entered the ISBN, or if the title in the
 * edition's language is unknown. The outside catalogue may then know better.
 */
async function findByIsbn(db: Db, isbn: string): Promise<CatalogueMatches> {
  const isbnLanguage = languageOfIsbn(isbn)
  const edition = await firstRow<{ id: Id, isKnown: boolean }>(db, sql`
    select work_id as id, not typed and (
      language is not null or ${isbnLanguage}::text is null or titles ->> ${isbnLanguage} is not null) as "isKnown"
    from editions join works on works.id = work_id where isbn13 = ${isbnForms(isbn).isbn13}`)
  return edition ? { ...noMatches, ids: [edition.id], areExact: edition.isKnown } : noMatches
}

// Equal matches are sorted by their number of readers. Counting them for every title with "the" would take long.
const maxCandidates = 200

/**
 * Returns the works that meet a condition, sorted by how well they match the first key, then the next one. Works that
 * only meet it because of their series come last.
 */
async function findBestMatches(
  db: Db, reader: Viewer, query: SearchQuery, condition: SearchCondition, rankingKeys: string[],
) {
  const isOnlySeries = sql`(series <> '{}' and not ${condition(inTitlesOrAuthors)})`
  // With `offset 0`, PostgreSQL computes the columns of a subquery once, instead of again wherever they are used.
  const works = await rows<{ id: Id, isOnlySeries: boolean }>(db, sql`
    with candidates as materialized (
      select id, ${isOnlySeries} as is_only_series, ${roughRank(rankingKeys)} as rough_rank
      from works where ${condition(anywhere)} ${filters(query)}
      order by is_only_series, rough_rank, length(title_key) limit ${maxCandidates}
    ), candidates_with_title as (
      select works.id, is_only_series, first_published, 'sequel' = any(tags) as is_sequel, search_text, title_key,
        works.title as main_title, ${titleForViewer} as title
      from candidates join works using (id) ${titleJoins(reader)} offset 0
    ), candidates_with_key as (
      select *, case title when main_title then title_key else search_key(title) end as shown_key
      from candidates_with_title offset 0
    ), ranked as (select *, ${detailedRank(rankingKeys)} as rank from candidates_with_key)
    select id, is_only_series as "isOnlySeries" from ranked
    order by is_only_series, rank, ${readerCount(sql`ranked.id`)} desc, first_published, is_sequel, id
    limit ${query.limit}`)
  return { ids: works.map(work => work.id), isOnlySeries: works.every(work => work.isOnlySeries) }
}

/** Conditions for the titles and authors in `search_text`, which are normalized like `key`. */
const searchTextMatches = (key: string) => ({
  isTitle: searchTextHas(`| ${key} |`),
  startsTitle: searchTextHas(`| ${key}`),
  isAuthor: searchTextHas(`~ ${key} ~`),
  isInAuthors: searchTextHas(`~% ${key}`),
})

/** Ranks a match quickly, to choose the candidates for `detailedRank`. */
function roughRank([key = '', ...otherKeys]: string[]): SQL {
  const { isTitle, startsTitle, isAuthor, isInAuthors } = searchTextMatches(key)
  const rankByOtherKeys = otherKeys.length ? roughRank(otherKeys) : sql`0`
  return sql`case
    when ${startsTitle} then case when ${isTitle} then 1 else 2 end
    when ${isInAuthors} then case when ${isAuthor} then 3 else 4 end
    else 5 + ${rankByOtherKeys} end`
}

/** Ranks a match, with 1 as the best. The title that the reader sees counts more than titles in other languages. */
function detailedRank([key = '', ...otherKeys]: string[]): SQL {
  const { isTitle, startsTitle, isAuthor, isInAuthors } = searchTextMatches(key)
  const beginningOfWord = `% ${key}%`
  const onlyMatchesAcrossApostrophe = sql`(
    title ~ '[''’]' and ' ' || search_key(${titleWithSplitElisions}) not like ${beginningOfWord})`
  const isInShownTitle = sql`' ' || shown_key like ${beginningOfWord} and not ${onlyMatchesAcrossApostrophe}`
  const rankByOtherKeys = otherKeys.length ? detailedRank(otherKeys) : sql`0`
  return sql`case
    when shown_key = ${key} then 1
    when ${isTitle} then 2
    when shown_key like ${`${key} %`} then 3
    when shown_key like ${`${key}%`} then 4
    when ${isAuthor} then 5
    when ${isInAuthors} then 6
    when ${isInShownTitle} then 7
    when ${startsTitle} then 8
    else 9 + ${rankByOtherKeys} end`
}

/** The title with a space after short elided words. Otherwise, "D'une vie" would have the word "dune". */
const titleWithSplitElisions = sql`regexp_replace(title, '\\m(\\w{1,2})[''’]', '\\1 ', 'g')`

/** The conditions for genre and language. They don't apply to an ISBN, which identifies one book. */
function filters({ q, genre, lang }: SearchQuery): SQL {
  return isValidIsbn(q) ? sql`` : sql`
    ${genre ? sql`and ${genre} = any(genres)` : sql``}
    ${lang ? sql`and (languages = '{}' or languages && ${sqlArray(lang, 'text')})` : sql``}`
}

/** Returns the works that pass the filters of a search, in the same order. */
export async function filterWorks(db: Db, ids: Id[], query: SearchQuery): Promise<Id[]> {
  const matchingWorks = await rows<{ id: Id }>(db, sql`
    select id from works where id = any(${sqlArray(ids, 'uuid')}) ${filters(query)}
    order by array_position(${sqlArray(ids, 'uuid')}, id)`)
  return matchingWorks.map(work => work.id)
}

/** Finds works with a similar word for each searched word. If the words differ more, it only suggests a correction. */
async function findMisspelledWorks(db: Db, query: SearchQuery, { key, withoutFillerWords }: SearchKeys) {
  const candidates = await loadSimilarCandidates(db, withoutFillerWords, query)
  const findMatches = (tolerance: Tolerance) => candidates
    .flatMap(({ id, searchText }) => {
      const match = fuzzyMatch(withoutFillerWords, searchText, tolerance)
      if (!match) return []
      const titleStart = searchText.indexOf('|')
      const hasSeries = titleStart > 0
      const matchWithoutSeries = hasSeries
        ? fuzzyMatch(withoutFillerWords, searchText.slice(titleStart), tolerance)
        : match
      return { id, isOnlySeries: !matchWithoutSeries, ...matchWithoutSeries ?? match }
    })
    .sort((a, b) => Number(a.isOnlySeries) - Number(b.isOnlySeries) || a.wrongLetters - b.wrongLetters)
  const ids = findMatches('strict').slice(0, query.limit).map(work => work.id)
  if (ids.length) return { ...noMatches, ids }
  const [bestMatch] = findMatches('lenient')
  if (!bestMatch) return noMatches
  const correctedWords = key.split(' ').map(word => bestMatch.corrections.get(word) ?? word)
  return { ...noMatches, suggestion: correctedWords.join(' ') }
}

function loadSimilarCandidates(db: Db, text: string, query: SearchQuery): Promise<{ id: Id, searchText: string }[]> {
  const mayHaveSimilarWords = allOf(text.split(' ').map(mayHaveSimilarWord))
  return rows(db, sql`
    with candidates as materialized (
      select id, search_text, first_published from works where ${mayHaveSimilarWords} ${filters(query)}
      order by word_similarity(${text}, search_text) desc limit ${maxCandidates}
    )
    select id, search_text as "searchText" from candidates
    order by ${readerCount(sql`candidates.id`)} desc, first_published, id`)
}

/** Preselects works that may have a similar word, with conditions that can use an index. */
function mayHaveSimilarWord(word: string): SQL {
  const spellings = numberSpellings(word)
  const isNumber = spellings.length > 1
  if (isNumber) return hasWords([spellings])
  // Initials such as `jrr` are stored as `j r r`.
  const initialsPattern = `% ${[...word].join(' ')} %`
  const patterns = word.length <= maxShortWordLength ? [initialsPattern] : patternsForOneTypo(word)
  return anyOf([sql`${word} <% search_text`, ...patterns.map(pattern => sql`search_text like ${pattern}`)])
}

/** One typo leaves half of a word intact. The middle letter is left out, since swapped letters may span the middle. */
function patternsForOneTypo(word: string): string[] {
  const middle = Math.floor(word.length / 2)
  return [`% ${word.slice(0, middle)}%`, `%${word.slice(middle + 1)} %`]
}

/** Builds the search response, with the works in the order of their ids and as the reader sees them. */
export async function loadSearchResponse(
  db: Db, reader: Viewer, text: string, { ids, suggestion, series }: CatalogueMatches, pending: boolean,
): Promise<JsonText<SearchResponse>> {
  const book = bookRecordWithTitle(searchResultTitle(text, ids, series))
  const results = await queryJsonList<Book>(db, sql`
    select ${withAvoidedTopics(book, reader)} as record from works ${viewerJoins(reader)}
    where works.id = any(${sqlArray(ids, 'uuid')})
    order by array_position(${sqlArray(ids, 'uuid')}, works.id)`)
  return new JsonText(`{"results":${results.text},"suggestion":${JSON.stringify(suggestion)},"pending":${pending}}`)
}
