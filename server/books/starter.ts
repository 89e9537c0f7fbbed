import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import { coverWidths, genres as allGenres } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, list, rows, type Db } from '../db'
import { storePicture } from '../pictures/store'
import { addWorks, type WorkFacts } from './works'

const folder = new URL('starter/', import.meta.url)

interface StarterWork extends WorkFacts {
  /** The name of its cover in `starter/covers/`. */
  cover?: string
}

/** The works of one file: a line each, its columns named in the first line. */
export function readStarterFile(text: string): StarterWork[] {
  const [head = '', ...lines] = text.trimEnd().split('\n')
  const columns = head.split('\t')
  return lines.map(line => {
    const values = line.split('\t')
    const value = (column: string) => values[columns.indexOf(column)] ?? ''
    const list = (column: string, separator = ',') => value(column).split(separator).filter(Boolean)
    return {
      title: value('title'),
      otherTitles: [...list('original_title', '\n'), ...list('also', ' / ')],
      authors: list('authors', '; ').map(name => ({ name })),
      firstPublished: Number(value('year')),
      pages: Number(value('pages')),
      genres: allGenres.filter(genre => list('genres').includes(genre)),
      languages: list('languages'),
      tags: list('tags'),
      cover: value('cover') || undefined,
    }
  })
}

/** Puts the books that ship with Ruvo into the catalogue: at the first start, and when a new version brings others. */
export async function loadStarterCatalogue(db: Db) {
  const files = (await readdir(folder)).filter(name => name.endsWith('.tsv')).sort()
  const texts = await Promise.all(files.map(name => readFile(new URL(name, folder), 'utf8')))
  const hash = createHash('sha256').update(texts.join()).digest('hex')
  if (await isLoaded(db, hash)) return

  const works = texts.flatMap(readStarterFile)
  await db.transaction(async tx => {
    // Of several servers that start together one does the work.
    await tx.execute(sql`select pg_advisory_xact_lock(hashtext('ruvo catalogue'))`)
    if (await isLoaded(tx, hash)) return
    const ids = await addWorks(tx, works)
    await addCovers(tx, works.flatMap(({ cover }, at) => cover ? [{ cover, workId: ids[at] ?? '' }] : []))
    await tx.execute(sql`insert into applied_scripts (name, hash) values ('starter catalogue', ${hash})
      on conflict (name) do update set hash = excluded.hash`)
  })
}

async function isLoaded(db: Db, hash: string): Promise<boolean> {
  return Boolean(await firstRow(db, sql`
    select from applied_scripts where name = 'starter catalogue' and hash = ${hash}`))
}

async function addCovers(tx: Db, covers: { cover: string, workId: Id }[]) {
  const tints = JSON.parse(await readFile(new URL('covers/tints.json', folder), 'utf8')) as Record<string, string | null>
  const bare = await rows<{ id: Id }>(tx, sql`
    select id from works where cover_id is null and id = any(${list(covers.map(({ workId }) => workId), 'uuid')})`)
  const pictures: { id: Id, picture: Id }[] = []
  for (const { id } of bare) {
    const { cover = '' } = covers.find(({ workId }) => workId === id) ?? {}
    const sizes = await Promise.all(coverWidths.map(async width => ({
      width, data: await readFile(new URL(`covers/${width}/${cover}.jpg`, folder)),
    })))
    pictures.push({ id, picture: await storePicture(tx, { kind: 'cover', tint: tints[cover] ?? null, sizes }) })
  }
  await tx.execute(sql`
    update works set cover_id = picture
    from json_to_recordset(${JSON.stringify(pictures)}::json) as covers (id uuid, picture uuid) where works.id = covers.id`)
}
