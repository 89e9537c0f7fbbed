import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import { coverWidths, genres as allGenres, locales } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, sqlArray, rows, type Db } from '../db'
import type { Titles } from '../db/schema'
import { storePicture } from '../pictures/store'
import { titleIn } from '../records/bookRecords'
import { findOrAddWorks, type WorkFacts } from './works'

const starterFolder = new URL('starter/', import.meta.url)

interface StarterWork extends WorkFacts {
  /** The name of the cover's files in `starter/covers/`, without extension. */
  cover?: string
}

/** Matches titles that begin with their language: de:Tödliche Spiele */
const languageAndTitle = new RegExp(`^(${locales.join('|')}):(.+)$`)

function titlesByLanguage(texts: string[]): Titles {
  return Object.fromEntries(texts.flatMap(text => {
    const [, language = '', title = ''] = languageAndTitle.exec(text) ?? []
    return title ? [[language, title]] : []
  }))
}

/** Parses a file that has the names of its columns in the first line, and a work in each other line. */
export function readStarterFile(text: string): StarterWork[] {
  const [head = '', ...lines] = text.trimEnd().split('\n')
  const columns = head.split('\t')
  return lines.map(line => {
    const values = line.split('\t')
    const readText = (column: string) => values[columns.indexOf(column)] ?? ''
    const readList = (column: string, separator = ',') => readText(column).split(separator).filter(Boolean)
    return {
      ...parseTitles(readText('title'), readText('original_title'), readText('original_language'), readList('also', ' / ')),
      authors: readList('authors', '; ').map(name => ({ name })),
      firstPublished: Number(readText('year')),
      pages: Number(readText('pages')),
      genres: allGenres.filter(genre => readList('genres').includes(genre)),
      languages: readList('languages'),
      tags: readList('tags'),
      cover: readText('cover') || undefined,
    }
  })
}

/** Without an original title, the main title is in the original language. Otherwise, it's the English one. */
function parseTitles(title: string, originalTitle: string, originalLanguage: string, moreTitles: string[]) {
  const mainTitles = originalTitle
    ? [`${originalLanguage}:${originalTitle}`, `en:${title}`]
    : [`${originalLanguage}:${title}`]
  const titlesWithoutLanguage = moreTitles.filter(text => !languageAndTitle.test(text))
  // Many readers omit the series: "Tödliche Spiele" instead of "Die Tribute von Panem – Tödliche Spiele".
  const titlesWithoutSeries = [title, ...moreTitles].flatMap(text => text.split(' – ')[1] ?? [])
  return {
    title,
    titles: titlesByLanguage([...mainTitles, ...moreTitles]),
    otherTitles: [originalTitle, ...titlesWithoutLanguage, ...titlesWithoutSeries].filter(Boolean),
  }
}

/** Adds the books that ship with Ruvo to the catalogue, at the first start and whenever their files have changed. */
export async function loadStarterCatalogue(db: Db) {
  const files = (await readdir(starterFolder)).filter(name => name.endsWith('.tsv')).sort()
  const texts = await Promise.all(files.map(name => readFile(new URL(name, starterFolder), 'utf8')))
  const spellings = await readFile(new URL('spellings.json', starterFolder), 'utf8')
  const hash = createHash('sha256').update([...texts, spellings].join()).digest('hex')
  if (await isLoaded(db, hash)) return

  const works = texts.flatMap(readStarterFile)
  await db.transaction(async tx => {
    // If several servers start together, the first one loads the books and the others wait.
    await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo catalogue'))`)
    if (await isLoaded(tx, hash)) return
    const ids = await findOrAddWorks(tx, works)
    await correctWorks(tx, works.map(({ titles, genres, tags }, index) => ({ id: ids[index], titles, genres, tags })))
    await addMissingCopyTitles(tx)
    await addSpellings(tx, JSON.parse(spellings) as Record<string, string[]>)
    await addCovers(tx, works.flatMap(({ cover }, index) => cover ? [{ cover, workId: ids[index] ?? '' }] : []))
    await tx.execute(sql`insert into applied_scripts (name, hash) values ('starter catalogue', ${hash})
      on conflict (name) do update set hash = excluded.hash`)
  })
}

/** Corrects titles, genres and tags from readers and the outside catalogue, since these files are more reliable. */
async function correctWorks(tx: Db, works: Pick<WorkFacts, 'id' | 'titles' | 'genres' | 'tags'>[]) {
  const titlesNotInFacts = sql`
    select value from jsonb_each_text(works.titles) except select value from jsonb_each_text(facts.titles)`
  const isCorrect = sql`(works.titles @> facts.titles and works.genres = facts.genres and works.tags = facts.tags)`
  await tx.execute(sql`
    update works set titles = works.titles || facts.titles, genres = facts.genres, tags = facts.tags,
      other_titles = works.other_titles || array(${titlesNotInFacts})
    from json_to_recordset(${JSON.stringify(works)}::json) as facts (id uuid, titles jsonb, genres text[], tags text[])
    where works.id = facts.id and not ${isCorrect}`)
}

/** Adds titles, in the reader's language, to books that older versions of Ruvo stored without one. */
async function addMissingCopyTitles(tx: Db) {
  await tx.execute(sql`
    update user_books set title = ${titleIn(sql`locale_of(user_books.user_id)`)}
    from works where works.id = work_id and user_books.title is null`)
}

/** Adds the spellings of authors' names in other languages, except those that are another author's name. */
async function addSpellings(tx: Db, spellings: Record<string, string[]>) {
  await tx.execute(sql`
    insert into author_spellings (key, author_id)
    select author_key(spelling), authors.id
    from json_each(${JSON.stringify(spellings)}::json) as authors_with_spellings (name, spellings)
      join authors on authors.key = author_key(authors_with_spellings.name)
      cross join json_array_elements_text(spellings) as spelling
    where not exists (select from authors other where other.key = author_key(spelling))
    on conflict do nothing`)
}

async function isLoaded(db: Db, hash: string): Promise<boolean> {
  return Boolean(await firstRow(db, sql`
    select from applied_scripts where name = 'starter catalogue' and hash = ${hash}`))
}

async function addCovers(tx: Db, covers: { cover: string, workId: Id }[]) {
  const tintsFile = await readFile(new URL('covers/tints.json', starterFolder), 'utf8')
  const tints = JSON.parse(tintsFile) as Record<string, string | null>
  const worksWithoutCover = await rows<{ id: Id }>(tx, sql`
    select id from works where cover_id is null and id = any(${sqlArray(covers.map(({ workId }) => workId), 'uuid')})`)
  const storedCovers: { id: Id, picture: Id }[] = []
  for (const { id } of worksWithoutCover) {
    const { cover: fileName = '' } = covers.find(({ workId }) => workId === id) ?? {}
    const sizes = await Promise.all(coverWidths.map(async width => ({
      width, data: await readFile(new URL(`covers/${width}/${fileName}.jpg`, starterFolder)),
    })))
    storedCovers.push({ id, picture: await storePicture(tx, { kind: 'cover', tint: tints[fileName] ?? null, sizes }) })
  }
  await tx.execute(sql`
    update works set cover_id = picture
    from json_to_recordset(${JSON.stringify(storedCovers)}::json) as covers (id uuid, picture uuid) where works.id = covers.id`)
}
