/*
 * Tests how `readExport` turns the CSV text of a Goodreads or StoryGraph export into rows with
 * cleaned text, status, rating and readings. Two tables of cases put a single line under a
 * source's header and check a few fields. The last test expects null, not an empty list, for text
 * that doesn't fit the source.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ImportSource } from '@contract/keys'
import { setClock } from '../clock'
import { readExport } from './rows'

// Fixes today, so that 2031/01/01 below stays a future date whenever the tests run.
beforeEach(() => setClock('2025-06-30T12:00:00Z'))
afterEach(() => setClock(null))

const goodreads = 'Book Id,Title,Author,Additional Authors,ISBN,ISBN13,My Rating,Binding,Number of Pages,Date Read,'
  + 'Date Added,Exclusive Shelf,My Review'
const storygraph = 'Title,Authors,ISBN/UID,Format,Read Status,Date Added,Last Date Read,Dates Read,Star Rating,Review'

const only = (source: ImportSource, head: string, line: string) => readExport(source, `${head}\n${line}`)?.[0]

it('reads the export of Goodreads as spreadsheets leave it', () => {
  // The doubled space in the first author's name collapses, so the same name among the additional
  // authors is dropped. The `<br/>` becomes a line feed, while the line break inside the quotes
  // stays and doesn't end the row.
  const file = `\uFEFF${goodreads}\r\n7,"The Quiet Harbour (Harbour Nights, #1)",Mara  Linden,"Jo Berg, Mara Linden",="0306406152",`
    + `="9780306406157",4,Kindle Edition,301,2025/03/08,2025/01/02,read,"He said ""no"",<br/>and <i>left</i>.\r\nFine."\r\n\r\n`
    + '8,Tide,Jo Berg,,="",="",0,Paperback,,,2025/01/03,to-read,\r\n'
  expect(readExport('goodreads', file)).toEqual([
    {
      title: 'The Quiet Harbour', authors: ['Mara Linden', 'Jo Berg'], isbn: '9780306406157', status: 'read', rating: 4,
      readings: [{ startedOn: null, finishedOn: '2025-03-08' }], addedOn: '2025-01-02', format: 'ebook',
      review: 'He said "no",\nand left.\r\nFine.', pages: 301, year: undefined,
    },
    expect.objectContaining({ title: 'Tide', isbn: null, rating: null, status: 'tbr', readings: [], review: '' }),
  ])
})

// The shelf `favourites` tells no status, so the read date decides: read with one, tbr without.
// `abandoned-2024` is dnf despite its date.
it.each([
  ['read', '', 'read'], ['currently-reading', '', 'reading'], ['to-read', '', 'tbr'], ['my-dnf', '', 'dnf'],
  ['abandoned-2024', '2024/05/01', 'dnf'], ['favourites', '2024/05/01', 'read'], ['favourites', '', 'tbr'],
])('takes the shelf %s with the read date "%s" for %s', (shelf, read, status) => {
  expect(only('goodreads', goodreads, `1,Tide,Jo Berg,,,,0,Hardcover,,${read},,${shelf},`)?.status).toBe(status)
})

// Readings come out oldest first. A day given in both columns counts once, impossible and future
// days are dropped, and a start after the end is lost while the end stays.
it.each([
  ['2024/12/20-2025/01/04, 2021/02/01-2021/02/03', '', [['2021-02-01', '2021-02-03'], ['2024-12-20', '2025-01-04']]],
  ['2025/03/08', '2025/03/08', [[null, '2025-03-08']]],
  ['', '2025/03/08', [[null, '2025-03-08']]],
  ['2025/06/01-', '', [['2025-06-01', null]]],
  ['2025/02/30, 2031/01/01, soon', '', []],
  ['2025/03/08-2025/03/01', '', [[null, '2025-03-01']]],
])('reads the days "%s" of StoryGraph, the last being "%s"', (dates, last, expected) => {
  const row = only('storygraph', storygraph, `Tide,Jo Berg,,audio,read,,${last},"${dates}",4.25,`)
  expect(row?.readings.map(({ startedOn, finishedOn }) => [startedOn, finishedOn])).toEqual(expected)
  // 4.25 lies midway between two half stars and goes up to 4.5.
  expect(row).toMatchObject({ rating: 4.5, format: 'audio' })
})

it('refuses what is no export', () => {
  expect(readExport('goodreads', 'name,price\ntea,2')).toBeNull()
  expect(readExport('storygraph', 'Title,Authors\n"never closed')).toBeNull()
  expect(readExport('goodreads', '')).toBeNull()
  expect(readExport('goodreads', `${storygraph}\nTide,Jo Berg`)).toBeNull()
  expect(readExport('storygraph', `${goodreads}\n1,Tide,Jo Berg`)).toBeNull()
})
