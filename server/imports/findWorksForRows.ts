import type { Id } from '@contract/records'
import { compare, searchKeys } from '../books/recognise'
import { normalizeTitle, type BookDescription, type WorkIndex } from '../books/sameBook'
import { volumePattern } from '../books/titleWords'
import type { WorkFacts } from '../books/works'
import type { Db } from '../db'
import type { ImportedRow } from '../db/schema'

export type RowOutcome = { state: 'found' | 'review', workId: Id | null } | { state: 'missing' | 'retrying', workId: null }

export interface Match {
  workId: Id
  /** Not only the number is the same: a box may have those of its volumes. */
  hasTitle: boolean
}

/** The works that rows surely tell of. */
export async function findWorksForRows(db: Db, rows: ImportedRow[]): Promise<(Match | null)[]> {
  const { books, works } = await compare(db, rows.map(factsOf))
  return books.map(book => {
    const work = works.find(book)
    return work ? { workId: work.id, hasTitle: work.titles.includes(book.title) } : null
  })
}

/**
 * What becomes of a row that no catalogue surely knows. The reader is to look at a work that is probably the same book;
 * without one, title and author are enough for a work of its own.
 */
export async function resolveUnmatchedRow(db: Db, row: ImportedRow): Promise<RowOutcome> {
  const { books: [book], works } = await compare(db, [factsOf(row)], { longerOrShorter: true })
  const alike = book && await findAlike(db, row, book, works)
  if (alike) return { state: 'review', workId: alike }
  const title = withoutGenericSubtitle(row.title)
  const [plain] = title === row.title ? [] : await findWorksForRows(db, [{ ...row, title }])
  if (plain?.hasTitle) return { state: 'review', workId: plain.workId }
  if (!row.title || !row.authors.length) return { state: 'missing', workId: null }
  return { state: row.isbn ? 'found' : 'review', workId: null }
}

export function factsOf({ title, authors, series, isbn, year, pages }: ImportedRow): WorkFacts {
  return {
    title,
    authors: authors.map(name => ({ name })),
    firstPublished: year,
    series,
    pages,
    editions: isbn ? [{ isbn, pages }] : [],
  }
}

/** The only work of the same year that has the title or the author but for one thing. */
async function findAlike(db: Db, row: ImportedRow, book: BookDescription, works: WorkIndex): Promise<Id | undefined> {
  const loosely = works.findLoosely(book)
  const nearby = isPartOrCollection(row) ? [] : works.ofSameYear(book)
  const titles = [row.title, ...nearby.map(work => work.writtenTitle)].map(title => shorterTitles(title, row.series))
  const keys = (await searchKeys(db, titles.flat())).map(normalizeTitle)
  const [ofRow = [], ...ofWorks] = titles.map(({ length }) => keys.splice(0, length))
  // The series before a colon may be a name of all its volumes: what stands behind it says more.
  const telling = ofRow.findLast(title => nearby.some(work => work.titles.includes(title)))
  const alike = nearby.filter((work, at) =>
    ofWorks[at]?.includes(book.title) || (telling !== undefined && work.titles.includes(telling)))
  const all = new Set([...loosely ? [loosely] : [], ...alike])
  return all.size === 1 ? [...all][0]?.id : undefined
}

/** Without a subtitle that says nothing of the book. */
export const withoutGenericSubtitle = (title: string) => title.replace(
  /[:.] (an? |een |ein |une? |una |uma )?(novel|memoir|roman|kriminalroman|(psycho)?thriller|novela|romance|powieść)$/i, '')

/** A part of a volume, or several volumes in one: #2.1, #1-3 */
export const isPartOrCollection = ({ series }: Pick<ImportedRow, 'series'>) => series !== undefined && !/#\s*\d+$/.test(series)

const numbered = new RegExp(`\\d|(?<!\\p{L})(${volumePattern})\\.? \\p{L}+(?![\\p{L} ])`, 'iu')

/** What tells a volume from the others is never left out: Book 2, Volume Two, Deel twee */
const hasNumber = (text: string) => numbered.test(text)

/** Without its subtitle, without a bracket at its end, or without its series before a colon: the last says most. */
export function shorterTitles(title: string, series = ''): string[] {
  const [, start = '', rest = ''] = /^([^:;]+?)(?:[:;]|(?<=\p{L}{4})\.(?=\s)|,? or,|, or )\s*(.+)$/u.exec(title) ?? []
  const [, unbracketed = '', bracket = ''] = /^(.*\S)\s*\(([^()]*)\)$/.exec(title) ?? []
  const isOfSeries = start !== '' && series.includes(start)
  return [
    ...start && !hasNumber(rest) && (!isOfSeries || series.endsWith('#1')) ? [start] : [],
    ...unbracketed && !hasNumber(bracket) ? [unbracketed] : [],
    ...isOfSeries && !hasNumber(start) ? [rest] : [],
  ]
}
