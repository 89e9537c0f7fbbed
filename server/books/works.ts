import { randomUUID } from 'node:crypto'
import { sql } from 'drizzle-orm'
import { isValidIsbn, isbnForms } from '@contract/isbn'
import { genres as allGenres, type Genre } from '@contract/keys'
import { oneLine } from '@contract/oneLine'
import type { Id } from '@contract/records'
import { now } from '../clock'
import { firstRow, type Db } from '../db'
import type { Titles } from '../db/schema'
import { requireFound } from '../http/errors'
import { creditAuthors } from './credits'
import { compareWithCatalogue } from './recognise'

interface AuthorFacts { name: string, outsideKey?: string }

export interface EditionFacts {
  /** The ISBN in any form. Editions with an invalid one are ignored. */
  isbn?: string
  /** Whether the ISBN comes only from a reader or an import. It may be wrong, so it doesn't identify the work. */
  isUnverified?: boolean
  publisher?: string
  language?: string
  year?: number
  pages?: number
  outsideKey?: string
}

/** A work as described by the starter catalogue, the outside catalogue, a reader or an import. */
export interface WorkFacts {
  /** The id of the work, if it is known to be in the catalogue. */
  id?: Id
  title: string
  /** The title in each language. */
  titles?: Titles
  /** Other titles under which a search finds the work. Titles that readers enter are never added here. */
  otherTitles?: string[]
  /** Authors in credit order. */
  authors: AuthorFacts[]
  firstPublished?: number
  /** The series and the work's number in it, which distinguish it from other volumes: Harbour Nights, #1 */
  series?: string
  pages?: number
  description?: string
  genres?: Genre[]
  tags?: string[]
  /** Two-letter codes. */
  languages?: string[]
  outsideKey?: string
  editions?: EditionFacts[]
}

interface IdentifiedWork extends WorkFacts { id: Id, isNew: boolean }

const maxNameLength = 500

/** Shortens a title or name to fit into the catalogue. */
export const truncateName = (text: string) => [...oneLine(text)].slice(0, maxNameLength).join('')

export async function requireWork(db: Db, workId: Id) {
  requireFound(await firstRow(db, sql`select from works where id = ${workId}`))
}

/** Adds works to the catalogue and returns their ids in order. Known works only gain data that was missing. */
export async function findOrAddWorks(tx: Db, works: WorkFacts[]): Promise<Id[]> {
  if (!works.length) return []
  // Without this lock, two servers could add the same work at the same moment.
  await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo catalogue'))`)

  const identifiedWorks = await identifyWorks(tx, works)
  await insertWorks(tx, identifiedWorks.filter(work => work.isNew))
  await completeWorks(tx, identifiedWorks.filter(work => !work.isNew))
  await saveAuthorKeys(tx, works.flatMap(work => work.authors))
  await addEditions(tx, identifiedWorks.map(({ id, editions = [] }) => ({ workId: id, editions })))
  return identifiedWorks.map(work => work.id)
}

/** Finds the works in the catalogue, and gives new ids to the others. A new work may be in the list several times. */
async function identifyWorks(tx: Db, works: WorkFacts[]): Promise<IdentifiedWork[]> {
  const { books: descriptions, works: catalogue } = await compareWithCatalogue(tx, works)
  return works.map((work, index) => {
    const description = descriptions[index]!
    const matchingWork = catalogue.find(description) ?? catalogue.findLoosely(description)
    const knownId = work.id ?? matchingWork?.id
    if (knownId) return { ...work, id: knownId, isNew: false }
    const id = randomUUID()
    const { title } = description
    catalogue.add({ ...description, id, titles: [title], shownTitles: [title], writtenTitle: work.title })
    return { ...work, id, isNew: true }
  })
}

/** The values of columns that a source can leave out. In known works, they only add what is missing. */
const optionalColumnValues = (work: WorkFacts) => ({
  titles: work.titles ?? {},
  other_titles: work.otherTitles ?? [],
  first_published: work.firstPublished,
  pages: work.pages,
  description: work.description,
  genres: allGenres.filter(genre => work.genres?.includes(genre)),
  tags: work.tags ?? [],
  languages: work.languages ?? [],
  outside_key: work.outsideKey,
})
const columnTypes = sql`titles jsonb, other_titles text[], first_published int, pages int, description text, genres text[],
  tags text[], languages text[], outside_key text`

async function insertWorks(tx: Db, works: IdentifiedWork[]) {
  if (!works.length) return
  const worksJson = JSON.stringify(
    works.map(work => ({ id: work.id, title: work.title, ...optionalColumnValues(work) })))
  await tx.execute(sql`
    insert into works (id, title, titles, other_titles, first_published, pages, description, genres, tags, languages,
      outside_key, created_at)
    select id, title, titles, array_remove(other_titles, title), first_published, pages, description, genres, tags,
      languages, outside_key, ${now().toISOString()}
    from json_to_recordset(${worksJson}::json) as facts (id uuid, title text, ${columnTypes})`)
  await creditAuthors(tx, works.map(({ id, authors }) => ({ workId: id, names: authors.map(({ name }) => name) })))
}

/** Stores the keys that authors have in the outside catalogue. */
async function saveAuthorKeys(tx: Db, authors: AuthorFacts[]) {
  const authorsWithKey = authors.filter(author => author.outsideKey)
  if (!authorsWithKey.length) return
  await tx.execute(sql`
    update authors set outside_key = facts."outsideKey"
    from json_to_recordset(${JSON.stringify(authorsWithKey)}::json) as facts (name text, "outsideKey" text)
    where key = known_author(facts.name) and outside_key is null`)
}

/** Adds missing data to known works, without overwriting any. */
async function completeWorks(tx: Db, works: IdentifiedWork[]) {
  if (!works.length) return
  const worksJson = JSON.stringify(works.map(work => ({ id: work.id, ...optionalColumnValues(work) })))
  const allTitles = sql`
    select unnest(works.other_titles || facts.other_titles) union select value from jsonb_each_text(facts.titles)`
  const shownTitles = sql`select value from jsonb_each_text(facts.titles || works.titles)`
  await tx.execute(sql`
    update works set
      titles = facts.titles || works.titles,
      other_titles = array(${allTitles} except ${shownTitles} except select works.title),
      first_published = coalesce(works.first_published, facts.first_published),
      pages = coalesce(works.pages, facts.pages),
      description = coalesce(works.description, facts.description),
      genres = case works.genres when '{}' then facts.genres else works.genres end,
      tags = case works.tags when '{}' then facts.tags else works.tags end,
      languages = array(select distinct unnest(works.languages || facts.languages) order by 1),
      outside_key = coalesce(works.outside_key, (select facts.outside_key
        where not exists (select from works other where other.outside_key = facts.outside_key)))
    from (
      select distinct on (id) * from json_to_recordset(${worksJson}::json) as facts (id uuid, ${columnTypes}) order by id
    ) facts
    where works.id = facts.id`)
}

function editionColumns(workId: Id, edition: EditionFacts) {
  const { isbn = '', isUnverified: typed = false, outsideKey = null, publisher, language, year, pages } = edition
  const { isbn13, isbn10 } = isbnForms(isbn)
  return { work_id: workId, isbn13, isbn10, typed, publisher, language, year, pages, outside_key: outsideKey }
}

/** Adds editions. An ISBN stays with the first work that had it, unless only a reader had entered it there. */
export async function addEditions(tx: Db, works: { workId: Id, editions: EditionFacts[] }[]) {
  const validEditions = works.flatMap(({ workId, editions }) =>
    editions.filter(({ isbn = '' }) => isValidIsbn(isbn)).map(edition => editionColumns(workId, edition)))
  if (!validEditions.length) return
  const facts = sql`json_to_recordset(${JSON.stringify(validEditions)}::json) as facts (work_id uuid, isbn13 text, isbn10 text,
    typed bool, publisher text, language text, year int, pages int, outside_key text)`
  const isUnverifiedElsewhere = sql`editions.work_id <> facts.work_id and editions.typed and not facts.typed`
  await tx.execute(sql`
    delete from editions using ${facts} where editions.isbn13 = facts.isbn13 and ${isUnverifiedElsewhere}`)
  await tx.execute(sql`
    insert into editions (work_id, isbn13, isbn10, typed, publisher, language, year, pages, outside_key)
    select distinct on (isbn13) work_id, isbn13, isbn10, typed, publisher, language, year, pages, outside_key from ${facts}
    order by isbn13, language
    on conflict (isbn13) where isbn13 is not null do update set
      typed = editions.typed and excluded.typed,
      publisher = coalesce(editions.publisher, excluded.publisher),
      language = coalesce(editions.language, excluded.language),
      year = coalesce(editions.year, excluded.year),
      pages = coalesce(editions.pages, excluded.pages),
      outside_key = coalesce(editions.outside_key, excluded.outside_key)
    where editions.work_id = excluded.work_id`)
}
