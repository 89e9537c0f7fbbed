import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { decodeHTMLStrict } from 'entities'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Format, ImportSource, Status } from '@contract/keys'
import type { Day } from '@contract/records'
import { newShelf } from '@contract/requests/bookcase'
import { day } from '@contract/requests/shared'
import { truncateName } from '../books/works'
import { dayLength, now } from '../clock'
import type { ImportedRow } from '../db/schema'
import { restoreDates } from './dates'
import { parseCsv } from './parseCsv'

/** A line of a file by the names of its columns, in lower case. A column that the file lacks is empty. */
type Line = (column: string) => string

/** The books of a file as its service exports it; null when it is none of that service's files. */
export async function readExport(source: ImportSource, csv: string): Promise<ImportedRow[] | null> {
  const [head = [], ...written] = await parseCsv(csv) ?? []
  const columns = head.map(name => name.trim().toLowerCase())
  if (!ownColumns[source].every(name => columns.includes(name))) return null
  const lines = restoreDates(columns, written)
  if (!lines) return null

  const books: ImportedRow[] = []
  let turn = performance.now()
  for (const values of lines) {
    if (performance.now() - turn > longestTurn) {
      await yieldToEventLoop()
      turn = performance.now()
    }
    const book = readers[source](column => plain(values[columns.indexOf(column)] ?? ''))
    if (book.title || book.isbn) books.push(book)
  }
  tellVolumesApart(books)
  return books
}

/** Volumes that are all called as their series get their numbers: Harbour (Harbour, #1), Harbour (Harbour, #2) */
function tellVolumesApart(books: ImportedRow[]) {
  const volumes = books.flatMap(book => {
    const [, name, number = '', last = ''] = /^(.+?),? *#(\d+)(-\d+)?$/.exec(book.series ?? '') ?? []
    return name === book.title ? [{ book, number: Number(number), last }] : []
  })
  const first = new Map<string, string>()
  for (const { book, number, last } of volumes.sort((a, b) => a.number - b.number || a.last.length - b.last.length)) {
    const called = `${book.title}, ${book.authors[0]}`
    const volume = number + last
    if (!first.has(called)) first.set(called, volume)
    if (first.get(called) !== volume) book.title += ` ${volume}`
  }
}

/** Milliseconds without a pause for others. */
const longestTurn = 10

/** They tell the files of the two services apart, and from others that have titles and authors, such as Ruvo's own. */
const ownColumns: Record<ImportSource, string[]> = {
  goodreads: ['title', 'author'], storygraph: ['title', 'authors', 'read status'],
}

/** Longer than any review, and short enough to be read at once. */
const longestValue = 50_000

/** Spreadsheets keep the zeros of a number that is written ="0123456789". A zero byte fits in no database. */
const plain = (value: string) => value.slice(0, longestValue).replaceAll('\0', '').trim().replace(/^="(.*)"$/, '$1').trim()

const readers: Record<ImportSource, (line: Line) => ImportedRow> = {
  goodreads(line) {
    const finishedOn = dayOf(line('date read'))
    return {
      ...common(line),
      ...withoutSeries(line('title')),
      authors: names(`${line('author')},${line('additional authors')}`),
      isbn: firstIsbn(line('isbn13'), line('isbn')),
      status: shelfStatus(line('exclusive shelf').toLowerCase(), finishedOn),
      rating: stars(line('my rating')),
      readings: finishedOn ? [{ startedOn: null, finishedOn }] : [],
      format: formatOf(line('binding')),
      review: reviewText(line('my review')),
      shelves: shelfNames(line('bookshelves')).filter(name =>
        name !== line('exclusive shelf') || shelfStatus(name.toLowerCase(), null) !== 'dnf'),
      pages: numberOf(line('number of pages'), 1, 100_000),
      year: numberOf(line('original publication year'), -10_000, 2100),
    }
  },
  storygraph(line) {
    const ranges = readingsOf(line('dates read'))
    const last = dayOf(line('last date read'))
    return {
      ...common(line),
      title: truncateName(line('title')),
      authors: names(line('authors')),
      isbn: firstIsbn(line('isbn/uid')),
      status: storygraphStatuses[line('read status').toLowerCase()] ?? 'tbr',
      rating: stars(line('star rating')),
      readings: ranges.length || !last ? ranges : [{ startedOn: null, finishedOn: last }],
      format: formatOf(line('format')),
      review: reviewText(line('review')),
      shelves: shelfNames(line('tags')),
    }
  },
}

/** The series stands behind the title: The Quiet Harbour (Harbour Nights, #1) */
function withoutSeries(text: string): Pick<ImportedRow, 'title' | 'series'> {
  const at = text.lastIndexOf('(')
  const series = text.slice(at + 1, -1)
  const hasSeries = at > 0 && text.endsWith(')') && series.includes('#')
  return hasSeries
    ? { title: truncateName(text.slice(0, at)), series: truncateName(series) }
    : { title: truncateName(text) }
}

const common = (line: Line) => ({
  addedOn: dayOf(line('date added')),
  ...(line('spoiler').toLowerCase() === 'true' || /<spoiler>/i.test(line('my review') + line('review'))) && { spoiler: true },
})

function shelfStatus(shelf: string, finishedOn: Day | null): Status {
  if (shelf === 'currently-reading') return 'reading'
  if (shelf === 'to-read') return 'tbr'
  if (givenUp.test(withoutAccents(shelf))) return 'dnf'
  return shelf === 'read' || finishedOn ? 'read' : 'tbr'
}

/** How readers name a shelf for such books, in seven languages. */
const givenUp = new RegExp([
  'dnf|not.finish|didn.?t.finish|unfinished|abandon', 'afgebroken|niet.(uit|af)ge',
  'abgebrochen|nicht.(beendet|fertig|zu.ende)', '(pas|non).(fini|termin)', '(sin|no).(termina|acaba)',
  'desisti|nao.(termin|acab)', 'porzucon|niedokonczon|przerwan',
].join('|'))

const withoutAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

const storygraphStatuses: Record<string, Status> = {
  read: 'read', 'currently-reading': 'reading', 'to-read': 'tbr', 'did-not-finish': 'dnf', paused: 'paused',
}

function formatOf(text: string): Format {
  if (/kindle|e-?book|digital/i.test(text)) return 'ebook'
  return /^audi/i.test(text) ? 'audio' : 'paper'
}

const mostNames = 50

function names(text: string): string[] {
  const all = text.split(',', mostNames).map(truncateName)
  return [...new Set(all.filter(Boolean))]
}

const builtIn = ['read', 'currently-reading', 'to-read']
const longestShelfName = 60

/** Own shelves, by names that they may have here, too. */
function shelfNames(text: string): string[] {
  return names(text).flatMap(name => {
    // Half an emoji at the cut is none.
    const { data } = newShelf.shape.name.safeParse(name.slice(0, longestShelfName).replace(/[\uD800-\uDBFF]$/, ''))
    return data === undefined || builtIn.includes(data.toLowerCase()) ? [] : data
  })
}

function firstIsbn(...numbers: string[]): string | null {
  const isbn = numbers.find(isValidIsbn)
  return isbn === undefined ? null : isbnForms(isbn).isbn13
}

/** To the nearest half; none is not the lowest. Spreadsheets write 4,5 for 4.5, or take it for the fourth of May. */
function stars(text: string): number | null {
  const written = text.replace(/^0?(\d)\. ?Mai$/, '$1.5').replace(',', '.')
  const rating = Math.round(Number(written) * 2) / 2
  return rating >= 0.5 && rating <= 5 ? rating : null
}

/** A day of the calendar that has come, written 2025/03/08. Spreadsheets write 2025/3/8, too, or add an hour. */
function dayOf(text: string): Day | null {
  const [, year, ...others] = /^(\d{4})[-/](\d\d?)[-/](\d\d?)(?!\d)/.exec(text.trim()) ?? []
  const { data } = day.safeParse([year, ...others.map(number => number.padStart(2, '0'))].join('-'))
  // It may be tomorrow already where the reader is.
  return data && Date.parse(data) - now().getTime() <= dayLength ? data : null
}

/** 2024/12/20-2025/01/04, 2025/03/08: each a reading of its own, the earliest first. */
function readingsOf(text: string): ImportedRow['readings'] {
  const readings = text.split(',').map(range => range.split(/(?<=^[\s\d/]*)-/)).map(([first = '', last]) => {
    const startedOn = last === undefined ? null : dayOf(first)
    const finishedOn = dayOf(last ?? first)
    return { startedOn: startedOn && finishedOn && startedOn > finishedOn ? null : startedOn, finishedOn }
  })
  const key = ({ startedOn, finishedOn }: ImportedRow['readings'][number]) => finishedOn ?? startedOn ?? ''
  return readings.filter(key).sort((a, b) => key(a).localeCompare(key(b)))
}

const longestReview = 1000

function reviewText(html: string): string {
  const lines = html.replace(/<br\s*\/?>|<\/(p|div|li|blockquote|h\d)>/gi, '\n')
  const text = decodeHTMLStrict(lines.replace(/<\/?[a-z][^<>]*>/gi, '')).trim()
  return [...text].slice(0, longestReview).join('')
}

function numberOf(text: string, least: number, most: number): number | undefined {
  const number = Number(text)
  return text && Number.isInteger(number) && number >= least && number <= most ? number : undefined
}
