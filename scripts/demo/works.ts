import { readFile } from 'node:fs/promises'
import { eq, sql } from 'drizzle-orm'
import { genres as allGenres } from '@contract/keys'
import { findOrAddWorks } from '../../server/books/works'
import { rows, type Db } from '../../server/db'
import { works } from '../../server/db/schema'
import { decodePicture } from '../../server/pictures/decode'
import { preparePicture, storePicture } from '../../server/pictures/store'
import { descriptions } from './descriptions'

const coversFolder = new URL('../../art/covers/', import.meta.url)

interface BookWithCover {
  file: string
  title: string
  authors: string[]
  year: number
  pages: number
  genres: string[]
  original_language: string
  tags: string[]
  invented: boolean
}

/** Adds the invented books that have covers. The catalogue already has the real ones. */
export async function addInventedBooks(tx: Db) {
  const booksWithCovers = JSON.parse(await readFile(new URL('books.json', coversFolder), 'utf8')) as BookWithCover[]
  const inventedBooks = booksWithCovers.filter(book => book.invented)
  const workIds = await findOrAddWorks(tx, inventedBooks.map((book, index) => ({
    title: book.title,
    authors: book.authors.map(name => ({ name })),
    firstPublished: book.year,
    pages: book.pages,
    genres: allGenres.filter(genre => book.genres.includes(genre)),
    languages: [book.original_language],
    tags: book.tags,
    editions: inventEditions(book, index),
  })))
  await Promise.all(inventedBooks.map(({ file }, index) => addCover(tx, workIds[index] ?? '', file)))
}

async function addCover(tx: Db, workId: string, file: string) {
  const picture = await decodePicture(await readFile(new URL(`jpg/${file}`, coversFolder)))
  if (!picture) throw new Error(`${file} isn't a picture.`)
  const coverId = await storePicture(tx, await preparePicture(picture, 'cover'))
  await tx.update(works).set({ coverId }).where(eq(works.id, workId))
}

/** Every second book has an edition, so that the demo has works with and without one. */
const inventEditions = ({ original_language: language, year, pages }: BookWithCover, index: number) =>
  index % 2 === 0 ? [{ isbn: unusedIsbn(index), language, year, pages }] : []

/** Adds descriptions of the books that visitors of the demo are likely to open. */
export async function describeBooks(tx: Db) {
  for (const [title, description] of Object.entries(descriptions)) {
    await tx.update(works).set({ description }).where(eq(works.title, title))
  }
}

/** Returns a valid ISBN that no real book has, since numbers from 979-99 on are unassigned. */
function unusedIsbn(index: number): string {
  const digits = `97999${1_234_500 + index}`
  const weightedDigits = [...digits].map((digit, position) => Number(digit) * (position % 2 ? 3 : 1))
  const sum = weightedDigits.reduce((total, digit) => total + digit, 0)
  const checkDigit = (10 - sum % 10) % 10
  return `${digits}${checkDigit}`
}

interface KnownWork {
  id: string
  title: string
  pages: number
}

export type Catalogue = Awaited<ReturnType<typeof readCatalogue>>

/** Returns the catalogue, which finds works by title and throws if one is missing. */
export async function readCatalogue(db: Db) {
  const works = await rows<KnownWork>(db, sql`
    select id, title, coalesce(pages, 200) as pages from works order by cover_id is not null, id`)
  const worksByTitle = new Map(works.map(work => [work.title, work]))
  return {
    find(title: string): KnownWork {
      const work = worksByTitle.get(title)
      if (!work) throw new Error(`The catalogue has no "${title}".`)
      return work
    },
  }
}
