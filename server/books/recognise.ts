import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import { sqlArray, rows, type Db } from '../db'
import { titleBeforeVolume, WorkIndex, possibleSurnames, normalizeTitle, type BookDescription, type CatalogueWork } from './sameBook'
import type { WorkFacts } from './works'

/**
 * Normalizes books for comparison and loads the works that may be the same. `allowPartialTitles` also loads works of
 * the same author and year if one title contains the other.
 */
export async function compareWithCatalogue(db: Db, facts: WorkFacts[], { allowPartialTitles = false } = {}) {
  const books = await normalizeBooks(db, facts)
  return { books, works: new WorkIndex(await findPossibleMatches(db, books, allowPartialTitles)) }
}

async function normalizeBooks(db: Db, facts: WorkFacts[]): Promise<BookDescription[]> {
  const input = facts.map(({ title, authors, firstPublished, editions = [], series, outsideKey }, place) => ({
    place, title, authors: authors.map(author => author.name), year: firstPublished, series, outside_key: outsideKey,
    isbns: editions.flatMap(({ isbn = '', isUnverified }) =>
      !isUnverified && isValidIsbn(isbn) ? isbnForms(isbn).isbn13 : []),
  }))
  const books = await rows<BookDescription>(db, sql`
    select search_key(title) as title, year, isbns, search_key(series) as series, outside_key as "outsideKey", array(
      select known_author(name) from unnest(authors) with ordinality as names (name, at)
      where author_key(name) <> '' order by at) as authors
    from json_to_recordset(${JSON.stringify(input)}::json)
      as facts (place int, title text, authors text[], year int, series text, outside_key text, isbns text[])
    order by place`)
  return books.map(book => ({ ...book, title: normalizeTitle(book.title) }))
}

/** The titles in `search_text`, without the names of series before them. All volumes of a series have the same name. */
const workTitles = sql`
  string_to_array(btrim(split_part(substr(search_text, strpos(search_text, '|')), '~', 1), '| '), ' | ')`

const isWithin = (part: string, whole: string) => sql.raw(`strpos(' ' || ${whole} || ' ', ' ' || ${part} || ' ') > 0`)

/** Whether a work of the same year has a longer or shorter title. Its author may have thousands of others that year. */
const hasPartOfWantedTitle = sql`first_published = any(years) and exists (
  select from unnest(${workTitles}) work_title cross join unnest(wanted.titles) wanted_title
  where ${isWithin('work_title', 'wanted_title')} or ${isWithin('wanted_title', 'work_title')})`

/** Whether a work belongs to the same series. All volumes are loaded, since their numbers have many spellings. */
const isInWantedSeries = sql`wanted.series is not null and exists (
  select from unnest(${workTitles}) work_title cross join unnest(wanted.series) series
  where starts_with(work_title, series))`

/** Loads works with the same ISBN or outside key, or with a similar title and an author who may be the same. */
async function findPossibleMatches(db: Db, books: BookDescription[], allowPartialTitles: boolean) {
  const isbns = sqlArray(books.flatMap(book => book.isbns), 'text')
  const outsideKeys = sqlArray(books.flatMap(book => book.outsideKey ?? []), 'text')
  const hasSameVerifiedIsbn = sql`editions.isbn13 = any(${isbns}) and not editions.typed`
  const withSameIsbn = sql`select work_id from editions where ${hasSameVerifiedIsbn}`
  const withSameOutsideKey = sql`select id from works where outside_key = any(${outsideKeys})`
  const withSimilarTitle = worksWithSimilarTitle(books, allowPartialTitles)
  const works = await rows<CatalogueWork>(db, sql`
    select id, title as "writtenTitle", title_key as title, ${workTitles} as titles,
      array(select search_key(value) from jsonb_each_text(works.titles)) as "shownTitles",
      first_published as year, outside_key as "outsideKey",
      array(select key from work_authors join authors on authors.id = author_id where work_id = works.id
        order by place) as authors,
      array(select isbn13 from editions where work_id = works.id and ${hasSameVerifiedIsbn}) as isbns
    from works where id in (${withSameIsbn} union ${withSameOutsideKey} union ${withSimilarTitle})
    order by created_at, id`)
  return works.map(work => ({
    ...work,
    title: normalizeTitle(work.title),
    titles: work.titles.map(normalizeTitle),
    shownTitles: work.shownTitles.map(normalizeTitle),
  }))
}

function worksWithSimilarTitle(books: BookDescription[], allowPartialTitles: boolean): SQL {
  // The query compares titles only within an author's works, which is much faster. An import may have thousands of
  // books by one author, so they are grouped by surname: the author's works are then read once, and not for every book.
  const wantedBooks = books.map(({ title, year, authors }) => ({
    title, series: titleBeforeVolume(title), year, surnames: [...new Set(authors.flatMap(possibleSurnames))],
  }))
  const wantedBySurname = sql`
    select surname, array_agg(distinct title) as titles, array_agg(distinct year) as years,
      array_agg(distinct series) filter (where series is not null) as series
    from json_to_recordset(${JSON.stringify(wantedBooks)}::json) as books (title text, series text, year int, surnames text[])
      cross join unnest(surnames) as surname
    group by surname`
  const surnameOfAuthor = sql`regexp_replace(authors.key, '^.* ', '')`
  const hasWantedTitle = sql`${workTitles} && wanted.titles`
  const titleConditions = [hasWantedTitle, isInWantedSeries, ...allowPartialTitles ? [hasPartOfWantedTitle] : []]
  return sql`
    select works.id from (${wantedBySurname}) wanted
      join authors on ${surnameOfAuthor} = wanted.surname
      join work_authors on author_id = authors.id join works on works.id = work_id
    where ${sql.join(titleConditions, sql` or `)}`
}

/** Normalizes texts in the same way as titles and names, so that they can be compared. */
export async function searchKeys(db: Db, texts: string[]): Promise<string[]> {
  const keys = await rows<{ key: string }>(db, sql`
    select search_key(text) as key from unnest(${sqlArray(texts, 'text')}) with ordinality as texts (text, place) order by place`)
  return keys.map(({ key }) => key)
}
