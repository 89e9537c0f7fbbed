import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import type { ImportSource, Status } from '@contract/keys'
import { maxImportedReviewLength } from '@contract/reviewLength'
import { truncateName } from '../books/works'
import type { ImportedRow } from '../db/schema'
import { restoreDates } from './dates'
import { parseCsv } from './parseCsv'
import {
  firstIsbn, parseDay, parseDrivenBy, parseFormat, parseInteger, parseMoods, parseNames, parsePace, parseRating,
  parseReadings, parseReview, parseShelves, truncate,
} from './parseValues'

/** Returns the value in a column, by its name in lower case. Missing columns are empty. */
type Line = (column: string) => string

/** Returns the books of an exported file, or null if it isn't a valid file of this service. */
export async function readExport(source: ImportSource, csv: string): Promise<ImportedRow[] | null> {
  const [head = [], ...originalLines] = await parseCsv(csv) ?? []
  const columns = head.map(name => name.trim().toLowerCase())
  if (!requiredColumns[source].every(name => columns.includes(name))) return null
  const lines = restoreDates(columns, originalLines)
  if (!lines) return null

  const books: ImportedRow[] = []
  let lastPause = performance.now()
  for (const values of lines) {
    if (performance.now() - lastPause > maxBlockingMs) {
      await yieldToEventLoop()
      lastPause = performance.now()
    }
    const valueOf = (column: string) => cleanValue(values[columns.indexOf(column)] ?? '', maxLengthOf(column))
    const book = rowReaders[source](valueOf)
    if (book.title || book.isbn) books.push(book)
  }
  addVolumeNumbersToTitles(books)
  return books
}

const seriesWithNumber = /^(.+?),? *#(\d+)(-\d+)?$/

/** Numbers volumes that only have the title of their series: Harbour (Harbour, #2) → Harbour 2 */
function addVolumeNumbersToTitles(books: ImportedRow[]) {
  const volumes = books.flatMap(book => {
    const [, seriesName, number = '', rangeEnd = ''] = seriesWithNumber.exec(book.series ?? '') ?? []
    // The title may leave out the year of the series: Harbour (Harbour (2011), #2)
    const hasTitleOfSeries = [seriesName, seriesName?.replace(/ \(.*\)$/, '')].includes(book.title)
    return hasTitleOfSeries ? [{ book, number: Number(number), rangeEnd }] : []
  })
  volumes.sort((a, b) => a.number - b.number || a.rangeEnd.length - b.rangeEnd.length)
  const firstNumberBySeries = new Map<string, string>()
  for (const { book, number, rangeEnd } of volumes) {
    const seriesAndAuthor = `${book.title}, ${book.authors[0]}`
    const volumeNumber = `${number}${rangeEnd}`
    const firstNumber = firstNumberBySeries.get(seriesAndAuthor) ?? volumeNumber
    firstNumberBySeries.set(seriesAndAuthor, firstNumber)
    if (volumeNumber !== firstNumber) book.title += ` ${volumeNumber}`
  }
}

const maxBlockingMs = 10

/** Columns that distinguish the files of the two services from each other, and from Ruvo's own exports. */
const requiredColumns: Record<ImportSource, string[]> = {
  goodreads: ['title', 'author'], storygraph: ['title', 'authors', 'read status'],
}

const defaultMaxLength = 50_000

/** Short enough to be processed without blocking other requests. The HTML of a review is longer than its text. */
const maxLengthOf = (column: string) => column.endsWith('review') ? 10 * maxImportedReviewLength : defaultMaxLength

/** Removes the ="…" that keeps leading zeros in spreadsheets, and zero bytes, which the database can't store. */
const cleanValue = (value: string, maxLength: number) =>
  truncate(value, maxLength).replaceAll('\0', '').trim().replace(/^="(.*)"$/, '$1').trim()

const rowReaders: Record<ImportSource, (line: Line) => ImportedRow> = {
  goodreads(line) {
    const finishedOn = parseDay(line('date read'))
    const rating = parseRating(line('my rating'))
    const exclusiveShelf = line('exclusive shelf')
    const status = shelfStatus(exclusiveShelf, finishedOn !== null || rating !== null)
    const isStatusShelf = (name: string) => name === exclusiveShelf && (status === 'dnf' || status === 'paused')
    return {
      ...sharedFields(line),
      ...titleAndSeries(line('title')),
      authors: parseNames(`${line('author')},${line('additional authors')}`),
      isbn: firstIsbn(line('isbn13'), line('isbn')),
      status,
      rating,
      readings: finishedOn ? [{ startedOn: null, finishedOn }] : [],
      format: parseFormat(line('binding')),
      review: parseReview(line('my review')),
      shelves: parseShelves(line('bookshelves')).filter(name => !isStatusShelf(name)),
      pages: parseInteger(line('number of pages'), 1, 100_000),
      year: parseInteger(line('original publication year'), -10_000, 2100),
    }
  },
  storygraph(line) {
    const ranges = parseReadings(line('dates read'))
    const lastFinish = parseDay(line('last date read'))
    return {
      ...sharedFields(line),
      title: truncateName(line('title')),
      authors: parseNames(line('authors')),
      isbn: firstIsbn(line('isbn/uid')),
      status: storygraphStatuses[line('read status').toLowerCase()] ?? 'tbr',
      rating: parseRating(line('star rating')),
      readings: ranges.length || !lastFinish ? ranges : [{ startedOn: null, finishedOn: lastFinish }],
      format: parseFormat(line('format')),
      review: parseReview(line('review')),
      moods: parseMoods(line('moods')),
      pace: parsePace(line('pace')),
      drivenBy: parseDrivenBy(line('character- or plot-driven?')),
      shelves: parseShelves(line('tags')),
    }
  },
}

/** Splits titles such as The Quiet Harbour (Harbour Nights, #1) */
function titleAndSeries(text: string): Pick<ImportedRow, 'title' | 'series'> {
  const bracketStart = findStartOfLastBracket(text)
  const series = text.slice(bracketStart + 1, -1)
  const hasSeries = bracketStart > 0 && text.endsWith(')') && series.includes('#')
  if (!hasSeries) return { title: truncateName(text) }
  const title = truncateName(text.slice(0, bracketStart))
  // An author's unpublished books only differ in their series: Untitled (Harbour Nights, #4)
  const isUnpublished = title === 'Untitled'
  return { title: isUnpublished ? truncateName(text) : title, series: truncateName(series) }
}

/** Returns the start of the bracket at the end, which may contain others: The Court (Harbour (2011), #1) */
function findStartOfLastBracket(text: string): number {
  let depth = 0
  for (let index = text.length - 1; index >= 0; index--) {
    if (text[index] === ')') depth++
    if (text[index] === '(') depth--
    if (depth === 0) return index
  }
  // Brackets that don't match may be a smiley.
  return text.lastIndexOf('(')
}

function sharedFields(line: Line): Pick<ImportedRow, 'addedOn' | 'spoiler'> {
  const hasSpoiler = line('spoiler').toLowerCase() === 'true' || /<spoiler>/i.test(line('my review') + line('review'))
  return { addedOn: parseDay(line('date added')), ...hasSpoiler && { spoiler: true } }
}

/** Returns the status of a book on an exclusive shelf. Readers may have made shelves other than the usual three. */
function shelfStatus(shelf: string, hasDateOrRating: boolean): Status {
  const name = removeAccents(shelf.toLowerCase())
  if (name === 'currently-reading') return 'reading'
  if (name === 'to-read') return 'tbr'
  if (dnfShelf.test(name)) return 'dnf'
  if (pausedShelf.test(name)) return 'paused'
  return name === 'read' || hasDateOrRating ? 'read' : 'tbr'
}

/** Usual names of shelves for DNF books, in seven languages. */
const dnfShelf = new RegExp([
  'dnf|(not|never).finish|(did|could)n.?t.finish|unfinished|abandon|(gave|given).up', 'afgebroken|opgegeven|niet.(uit|af)ge',
  'abgebrochen|aufgegeben|nicht.(beendet|fertig|zu.ende)', '(pas|non).(fini|termin)', '(sin|no).(termina|acaba)',
  'desisti|nao.(termin|acab)', 'porzucon|niedokonczon|przerwan',
].join('|'))

/** Usual names of shelves for paused books. Longer names may mean something else, such as "on-hold-at-library". */
const pausedShelf = /^(on.hold|paused|hiatus|gepauzeerd|pausiert|unterbrochen|en.pause|en.pausa|em.pausa|wstrzymane)$/

const removeAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

const storygraphStatuses: Record<string, Status> = {
  read: 'read', 'currently-reading': 'reading', 'to-read': 'tbr', 'did-not-finish': 'dnf', paused: 'paused',
}
