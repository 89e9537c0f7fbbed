import type { Id } from '@contract/records'
import { compareWithCatalogue, searchKeys } from '../books/recognise'
import { normalizeTitle, type BookDescription, type CatalogueWork, type WorkIndex } from '../books/sameBook'
import { volumePattern } from '../books/titleWords'
import type { WorkFacts } from '../books/works'
import type { Db } from '../db'
import type { ImportedRow } from '../db/schema'

export type RowOutcome = { state: 'found' | 'review', workId: Id | null } | { state: 'missing' | 'retrying', workId: null }

export interface Match {
  workId: Id
  /** False if only the ISBN matches: a box set may have the ISBNs of its volumes. */
  hasTitle: boolean
}

/** Returns the work of each row, or null if there is no certain match. */
export async function findWorksForRows(db: Db, rows: ImportedRow[]): Promise<(Match | null)[]> {
  const { books, works } = await compareWithCatalogue(db, rows.map(toWorkFacts))
  return books.map(book => {
    const work = works.find(book)
    return work ? { workId: work.id, hasTitle: work.titles.includes(book.title) } : null
  })
}

/** Finds a probable match for the reader to review. If there is none, title and author suffice for a new work. */
export async function resolveUnmatchedRow(db: Db, row: ImportedRow): Promise<RowOutcome> {
  const { books: [book], works } = await compareWithCatalogue(db, [toWorkFacts(row)], { allowPartialTitles: true })
  const similarWorkId = book && await findSimilarWork(db, row, book, works)
  if (similarWorkId) return { state: 'review', workId: similarWorkId }
  const titleWithoutSubtitle = withoutGenericSubtitle(row.title)
  if (titleWithoutSubtitle !== row.title) {
    const [match] = await findWorksForRows(db, [{ ...row, title: titleWithoutSubtitle }])
    if (match?.hasTitle) return { state: 'review', workId: match.workId }
  }
  const canBecomeNewWork = row.title !== '' && row.authors.length > 0
  if (!canBecomeNewWork) return { state: 'missing', workId: null }
  return { state: row.isbn ? 'found' : 'review', workId: null }
}

export function toWorkFacts({ title, authors, series, isbn, year, pages }: ImportedRow): WorkFacts {
  return {
    title, series, pages, firstPublished: year,
    authors: authors.map(name => ({ name })),
    editions: isbn ? [{ isbn, pages }] : [],
  }
}

/** Finds the only work of the same year with the same author and a similar title, or vice versa. */
async function findSimilarWork(db: Db, row: ImportedRow, book: BookDescription, works: WorkIndex) {
  const sameTitleWork = works.findLoosely(book)
  const worksBySameAuthor = isPartOrCollection(row) ? [] : works.findBySameAuthorAndYear(book)
  const similarTitleWorks = await filterBySimilarTitle(db, row, book.title, worksBySameAuthor)
  const [onlyWork, ...otherWorks] = new Set(sameTitleWork ? [...similarTitleWorks, sameTitleWork] : similarTitleWorks)
  return otherWorks.length ? undefined : onlyWork?.id
}

/** Returns the works that have the title of the row if either title is shortened. */
async function filterBySimilarTitle(db: Db, row: ImportedRow, normalizedRowTitle: string, works: CatalogueWork[]) {
  const titles = [row.title, ...works.map(work => work.writtenTitle)]
  const [shortTitlesOfRow = [], ...shortTitlesOfWorks] = await normalizedShorterTitles(db, titles, row.series)
  // The last title is the most specific: all volumes may have the series before the colon as a title.
  const mostSpecificMatch = shortTitlesOfRow.findLast(title => works.some(work => work.titles.includes(title)))
  return works.filter((work, index) => {
    const hasShortTitleOfRow = mostSpecificMatch !== undefined && work.titles.includes(mostSpecificMatch)
    const hasRowTitleWhenShortened = shortTitlesOfWorks[index]?.includes(normalizedRowTitle)
    return hasShortTitleOfRow || hasRowTitleWhenShortened
  })
}

async function normalizedShorterTitles(db: Db, titles: string[], series?: string): Promise<string[][]> {
  const shortTitlesByTitle = titles.map(title => shorterTitles(title, series))
  const shortTitles = shortTitlesByTitle.flat()
  const keys = await searchKeys(db, shortTitles)
  const normalizedTitles = new Map(shortTitles.map((title, index) => [title, normalizeTitle(keys[index] ?? '')]))
  return shortTitlesByTitle.map(group => group.map(title => normalizedTitles.get(title) ?? ''))
}

/** Harbour: A Novel → Harbour */
export const withoutGenericSubtitle = (title: string) => title.replace(
  /[:.] (an? |een |ein |une? |una |uma )?(novel|memoir|roman|kriminalroman|(psycho)?thriller|novela|romance|powieść)$/i, '')

/** Whether a row is only a part of a volume, or several volumes in one: #2.1, #1-3 */
export const isPartOrCollection = ({ series }: Pick<ImportedRow, 'series'>) => series !== undefined && !/#\s*\d+$/.test(series)

const volumeNumber = new RegExp(`\\d|(?<!\\p{L})(${volumePattern})\\.? \\p{L}+(?![\\p{L} ])`, 'iu')

/** Parts of a title with a number are never left out, since they identify the volume: Book 2, Volume Two, Deel twee */
const hasVolumeNumber = (text: string) => volumeNumber.test(text)

/** Splits titles such as Harbour: A Tale; Harbour. A Tale; Harbour, or the Tide */
const subtitlePattern = /^([^:;]+?)(?:[:;]|(?<=\p{L}{4})\.(?=\s)|,? or,|, or )\s*(.+)$/u
const bracketAtEndPattern = /^(.*\S)\s*\(([^()]*)\)$/

/** Returns shorter forms of a title: without its subtitle, a bracket at its end, or the series before a colon. */
export function shorterTitles(title: string, series = ''): string[] {
  const [, mainTitle = '', subtitle = ''] = subtitlePattern.exec(title) ?? []
  const [, titleBeforeBracket = '', textInBracket = ''] = bracketAtEndPattern.exec(title) ?? []
  const isMainTitleSeriesName = mainTitle !== '' && series.includes(mainTitle)
  const isFirstVolume = series.endsWith('#1')
  const isMainTitleUnique = mainTitle !== '' && (!isMainTitleSeriesName || isFirstVolume)
  const titles: string[] = []
  if (isMainTitleUnique && !hasVolumeNumber(subtitle)) titles.push(mainTitle)
  if (titleBeforeBracket && !hasVolumeNumber(textInBracket)) titles.push(titleBeforeBracket)
  if (isMainTitleSeriesName && !hasVolumeNumber(mainTitle)) titles.push(subtitle)
  return titles
}
