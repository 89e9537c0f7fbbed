import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import type { ImportSource, Status } from '@contract/keys'
import type { Day } from '@contract/records'
import { truncateName } from '../books/works'
import type { ImportedRow } from '../db/schema'
import { restoreDates } from './dates'
import { parseCsv } from './parseCsv'
import {
  firstIsbn, parseDay, parseFormat, parseInteger, parseNames, parseRating, parseReadings, parseReview, parseShelves,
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
    const valueOf = (column: string) => cleanValue(values[columns.indexOf(column)] ?? '')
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
    return seriesName === book.title ? [{ book, number: Number(number), rangeEnd }] : []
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

/** Longer than any review, and short enough to be processed without blocking other requests. */
const maxValueLength = 50_000

/** Removes the ="…" that keeps leading zeros in spreadsheets, and zero bytes, which the database can't store. */
const cleanValue = (value: string) => value.slice(0, maxValueLength).replaceAll('\0', '').trim().replace(/^="(.*)"$/, '$1').trim()

const rowReaders: Record<ImportSource, (line: Line) => ImportedRow> = {
  goodreads(line) {
    const finishedOn = parseDay(line('date read'))
    const isDnfShelf = (name: string) =>
      name === line('exclusive shelf') && shelfStatus(name.toLowerCase(), null) === 'dnf'
    return {
      ...sharedFields(line),
      ...titleAndSeries(line('title')),
      authors: parseNames(`${line('author')},${line('additional authors')}`),
      isbn: firstIsbn(line('isbn13'), line('isbn')),
      status: shelfStatus(line('exclusive shelf').toLowerCase(), finishedOn),
      rating: parseRating(line('my rating')),
      readings: finishedOn ? [{ startedOn: null, finishedOn }] : [],
      format: parseFormat(line('binding')),
      review: parseReview(line('my review')),
      shelves: parseShelves(line('bookshelves')).filter(name => !isDnfShelf(name)),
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
      shelves: parseShelves(line('tags')),
    }
  },
}

/** Splits titles such as The Quiet Harbour (Harbour Nights, #1) */
function titleAndSeries(text: string): Pick<ImportedRow, 'title' | 'series'> {
  const bracketStart = text.lastIndexOf('(')
  const series = text.slice(bracketStart + 1, -1)
  const hasSeries = bracketStart > 0 && text.endsWith(')') && series.includes('#')
  if (!hasSeries) return { title: truncateName(text) }
  return { title: truncateName(text.slice(0, bracketStart)), series: truncateName(series) }
}

function sharedFields(line: Line): Pick<ImportedRow, 'addedOn' | 'spoiler'> {
  const hasSpoiler = line('spoiler').toLowerCase() === 'true' || /<spoiler>/i.test(line('my review') + line('review'))
  return { addedOn: parseDay(line('date added')), ...hasSpoiler && { spoiler: true } }
}

function shelfStatus(shelf: string, finishedOn: Day | null): Status {
  if (shelf === 'currently-reading') return 'reading'
  if (shelf === 'to-read') return 'tbr'
  if (dnfShelf.test(removeAccents(shelf))) return 'dnf'
  return shelf === 'read' || finishedOn ? 'read' : 'tbr'
}

/** Usual names of shelves for DNF books, in seven languages. */
const dnfShelf = new RegExp([
  'dnf|not.finish|didn.?t.finish|unfinished|abandon', 'afgebroken|niet.(uit|af)ge',
  'abgebrochen|nicht.(beendet|fertig|zu.ende)', '(pas|non).(fini|termin)', '(sin|no).(termina|acaba)',
  'desisti|nao.(termin|acab)', 'porzucon|niedokonczon|przerwan',
].join('|'))

const removeAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

const storygraphStatuses: Record<string, Status> = {
  read: 'read', 'currently-reading': 'reading', 'to-read': 'tbr', 'did-not-finish': 'dnf', paused: 'paused',
}
