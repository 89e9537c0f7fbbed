import { sql } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import { sqlArray, rows, type Db } from '../db'
import { titleBeforeVolume, WorkIndex, possibleSurnames, normalizeTitle, type BookDescription, type CatalogueWork } from './sameBook'
import type { WorkFacts } from './works'

/**
 * Books in the form in which they are compared, in their order, and the works of the catalogue that they may be: with
 * `longerOrShorter` also those of the same year whose title goes on, or is part of the book's.
 */
export async function compare(
  db: Db, facts: WorkFacts[], { longerOrShorter = false } = {},
): Promise<{ books: BookDescription[], works: WorkIndex }> {
  const books = await describeBooks(db, facts)
  return { books, works: new WorkIndex(await findSimilarWorks(db, books, longerOrShorter)) }
}

async function describeBooks(db: Db, facts: WorkFacts[]): Promise<BookDescription[]> {
  const input = facts.map(({ title, authors, firstPublished, editions = [], series, outsideKey }, place) => ({
    place, title, authors: authors.map(author => author.name), year: firstPublished, series, outside_key: outsideKey,
    isbns: editions.flatMap(({ isbn = '', typed }) => !typed && isValidIsbn(isbn) ? isbnForms(isbn).isbn13 : []),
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

const workTitles = sql`string_to_array(btrim(split_part(search_text, '~', 1), '| '), ' | ')`

const isWithin = (part: string, whole: string) => sql.raw(`strpos(' ' || ${whole} || ' ', ' ' || ${part} || ' ') > 0`)

/** Authors may have thousands of works of one year: only those are looked at whose title tells that it is the same. */
const hasLongerOrShorter = sql`first_published = any(years) and exists (
  select from unnest(${workTitles}) work_title cross join unnest(wanted.titles) wanted_title
  where ${isWithin('work_title', 'wanted_title')} or ${isWithin('wanted_title', 'work_title')})`

/** The volumes of a series, of which one is told of: its number may be written in another way. */
const isVolume = sql`wanted.series is not null and exists (
  select from unnest(${workTitles}) work_title cross join unnest(wanted.series) series
  where starts_with(work_title, series))`

/** Works with a number of a book, or by an author with one of its names and with its title. */
async function findSimilarWorks(
  db: Db, books: BookDescription[], longerOrShorter: boolean,
): Promise<CatalogueWork[]> {
  const isbns = sqlArray(books.flatMap(book => book.isbns), 'text')
  const outsideKeys = sqlArray(books.flatMap(book => book.outsideKey ?? []), 'text')
  const wantedBooks = books.map(({ title, year, authors }) => ({
    title, series: titleBeforeVolume(title), year, names: [...new Set(authors.flatMap(possibleSurnames))],
  }))
  // Looking for a title among all works, and not only among those of an author, takes much longer. A file may tell of
  // thousands by one author, so each of the author's works is looked at once, and not for every book.
  const works = await rows<CatalogueWork>(db, sql`
    select id, title as "writtenTitle", title_key as title, ${workTitles} as titles,
      array(select search_key(value) from jsonb_each_text(works.titles)) as "ownTitles",
      first_published as year, outside_key as "outsideKey",
      array(select key from work_authors join authors on authors.id = author_id where work_id = works.id
        order by place) as authors,
      array(select isbn13 from editions where work_id = works.id and isbn13 = any(${isbns}) and not typed) as isbns
    from works where id in (
      select work_id from editions where isbn13 = any(${isbns}) and not typed
      union select id from works where outside_key = any(${outsideKeys})
      union select works.id
        from (
          select name, array_agg(distinct title) as titles, array_agg(distinct year) as years,
            array_agg(distinct series) filter (where series is not null) as series
          from json_to_recordset(${JSON.stringify(wantedBooks)}::json) as books (title text, series text, year int, names text[])
            cross join unnest(names) as name
          group by name
        ) wanted
          join authors on regexp_replace(key, '^.* ', '') = wanted.name
          join work_authors on author_id = authors.id join works on works.id = work_id
        where ${workTitles} && wanted.titles or ${isVolume} ${longerOrShorter ? sql`or ${hasLongerOrShorter}` : sql``})
    order by created_at, id`)
  return works.map(work => ({
    ...work,
    title: normalizeTitle(work.title),
    titles: work.titles.map(normalizeTitle),
    ownTitles: work.ownTitles.map(normalizeTitle),
  }))
}

/** How titles and names are compared. */
export async function searchKeys(db: Db, texts: string[]): Promise<string[]> {
  const keys = await rows<{ key: string }>(db, sql`
    select search_key(text) as key from unnest(${sqlArray(texts, 'text')}) with ordinality as texts (text, place) order by place`)
  return keys.map(({ key }) => key)
}
