/*
 * Feeds small CSV texts to readExport and compares the rows it returns, without a server or
 * database. Most tests put one line under a header through readRow, while those about dates, line
 * ends or numbering need several lines, because there the rows of a file influence each other. A
 * result of null means that the file as a whole was rejected. The clock is fixed, so that past and
 * future dates stay what they are whenever the tests run.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ImportSource } from '@contract/keys'
import { setClock } from '../clock'
import { readExport } from './sources'

beforeEach(() => setClock('2025-06-30T12:00:00Z'))
afterEach(() => setClock(null))

/**
 * The lines in the tests must follow this order of 13 columns. It has no columns for custom
 * shelves or the year, so those come out as an empty list and undefined.
 */
const goodreads = 'Book Id,Title,Author,Additional Authors,ISBN,ISBN13,My Rating,Binding,Number of Pages,Date Read,'
  + 'Date Added,Exclusive Shelf,My Review'
const storygraph = 'Title,Authors,ISBN/UID,Format,Read Status,Date Added,Last Date Read,Dates Read,Star Rating,Review'

/**
 * Gives undefined both for a rejected file and for one without books, so a test that expects
 * undefined couldn't tell the two apart.
 */
const readRow = async (source: ImportSource, head: string, line: string) => (await readExport(source, `${head}\n${line}`))?.[0]

it('reads a Goodreads export that was saved by a spreadsheet', async () => {
  // Mara Linden is listed twice, once with two spaces, and must come out as one author. The first
  // row has both ISBNs, of which the 13-digit one wins. The line break inside the quoted review
  // belongs to the text, while the blank line after it yields no book.
  const file = `\uFEFF${goodreads}\r\n7,"The Quiet Harbour (Harbour Nights, #1)",Mara  Linden,"Jo Berg, Mara Linden",="0306406152",`
    + `="9780306406157",4,Kindle Edition,301,2025/03/08,2025/01/02,read,"He said ""no"",<br/>and <i>left</i>.\r\nFine &amp; well &lt;3."\r\n\r\n`
    + '8,Tide,Jo Berg,,="",="",0,Paperback,,,2025/01/03,to-read,\r\n'
  // In the second row, ="" is unwrapped to an empty ISBN and a rating of 0 means that there is
  // none.
  expect(await readExport('goodreads', file)).toEqual([
    {
      title: 'The Quiet Harbour', series: 'Harbour Nights, #1', authors: ['Mara Linden', 'Jo Berg'], isbn: '9780306406157', status: 'read', rating: 4,
      readings: [{ startedOn: null, finishedOn: '2025-03-08' }], addedOn: '2025-01-02', format: 'ebook',
      review: 'He said "no",\nand left.\r\nFine & well <3.', shelves: [], pages: 301, year: undefined,
    },
    expect.objectContaining({ title: 'Tide', isbn: null, rating: null, status: 'tbr', readings: [], review: '' }),
  ])
})

// A name that means “dnf” or “paused” wins over a finish date, as with abandoned-2024. Accents are
// removed before names are compared, so en-pausé counts as en-pause. Names of paused shelves must
// match from start to end, so on-hold-at-library is an unknown shelf, and without a date or rating
// it becomes TBR.
it.each([
  ['read', '', 'read'], ['currently-reading', '', 'reading'], ['to-read', '', 'tbr'], ['my-dnf', '', 'dnf'],
  ['abandoned-2024', '2024/05/01', 'dnf'], ['Abgebrochen', '', 'dnf'], ['abandonné', '', 'dnf'],
  ['niedokończone', '', 'dnf'], ['não-terminei', '', 'dnf'], ['no-terminados', '', 'dnf'], ['unfinished', '', 'dnf'],
  ['gave-up', '', 'dnf'], ['couldn-t-finish', '', 'dnf'], ['On-Hold', '', 'paused'], ['en-pausé', '2024/05/01', 'paused'],
  ['on-hold-at-library', '', 'tbr'],
  ['favourites', '2024/05/01', 'read'], ['favourites', '', 'tbr'],
])('reads the shelf %s with the finish date "%s" as %s', async (shelf, read, status) => {
  // The rating of 0 is read as no rating, so for unknown shelves the finish date alone decides.
  expect((await readRow('goodreads', goodreads, `1,Tide,Jo Berg,,,,0,Hardcover,,${read},,${shelf},`))?.status).toBe(status)
})

// A rating shows that a book was read just as a finish date does, but it only matters for names
// without a meaning of their own, such as favourites. A rated book on to-read stays TBR.
it.each([
  ['favourites', 'read'], ['to-read', 'tbr'], ['gave-up', 'dnf'], ['on-hold', 'paused'],
])('reads a rated book without a finish date on the shelf %s as %s', async (shelf, status) => {
  expect(await readRow('goodreads', goodreads, `1,Tide,Jo Berg,,,,5,,,,,${shelf},My best book`))
    .toMatchObject({ status, rating: 5, review: 'My best book' })
})

it('reads the first 50,000 characters of a review, even if its HTML is longer', async () => {
  // Each &lt; takes four characters but yields one, so the HTML has about 200,000 characters for a
  // text of 50,001. Cutting the HTML at 50,000 would lose most of the review. The limit counts an
  // emoji as one character although it takes two UTF-16 units, so the first wave still fits and
  // the second is dropped.
  const row = await readRow('goodreads', goodreads, `1,Tide,Jo Berg,,,,,,,,,read,<p>${'&lt;'.repeat(49_999)}🌊🌊</p>`)
  // Comparing to a boolean keeps a failure from printing two texts of 50,000 characters.
  expect(row?.review === `${'<'.repeat(49_999)}🌊`).toBe(true)
})

// Unknown moods such as “Challenging” are skipped. “tense” is a known mood, but it would be the
// fourth, and a review can have three.
it.each([
  ['"Challenging, dark, light-hearted, sad, tense"', 'Medium', 'A mix', ['dark', 'lighthearted', 'sad'], 'medium', 'both'],
  ['funny', 'fast', 'Character', ['funny'], 'fast', 'characters'],
  ['', '', 'Plot', [], null, 'story'],
  ['', 'N/A', 'N/A', [], null, null],
])('reads the StoryGraph moods %s, pace "%s" and focus "%s"', async (moodNames, paceName, focus, moods, pace, drivenBy) => {
  // This short header is enough because it contains the three columns that a StoryGraph file
  // needs. Other columns are read as empty.
  const row = await readRow('storygraph', 'Title,Authors,Read Status,Moods,Pace,Character- or Plot-Driven?',
    `Tide,Jo Berg,read,${moodNames},${paceName},${focus}`)
  expect(row).toMatchObject({ moods, pace, drivenBy })
})

// A binding that mentions both an e-book and audio, such as “Kindle Edition with Audio”, counts as
// an e-book.
it.each([
  ['', null], ['Unknown Binding', null], ['Nook', 'ebook'], ['Kindle Edition with Audio', 'ebook'], ['eBook', 'ebook'],
  ['Digital Audiobook', 'audio'], ['Unabridged Audio CD', 'audio'], ['MP3 CD', 'audio'], ['Board Book', 'paper'],
])('reads the binding "%s" as %s', async (binding, format) => {
  expect((await readRow('goodreads', 'Title,Author,Binding', `Tide,Jo Berg,${binding}`))?.format).toBe(format)
})

// The smiley leaves one closing bracket without a partner, so the search from the end never gets
// back to depth 0 and the last opening bracket is used instead. “(A Tale)” has no # and thus stays
// in the title. Just the exact title “Untitled” keeps its series, not “Untitled Tales”.
it.each([
  ['Untitled (Harbour Nights, #4)', 'Untitled (Harbour Nights, #4)', 'Harbour Nights, #4'],
  ['Untitled Tales (Harbour Nights, #4)', 'Untitled Tales', 'Harbour Nights, #4'],
  ['The Court (Harbour (2011), #1)', 'The Court', 'Harbour (2011), #1'],
  ['The Court (Harbour :), #1)', 'The Court', 'Harbour :), #1'],
  ['The Court (A Tale)', 'The Court (A Tale)', undefined],
])('splits "%s" into the title "%s" and the series "%s"', async (text, title, series) => {
  const row = await readRow('goodreads', 'Title,Author', `"${text}",Jo Berg`)
  expect([row?.title, row?.series]).toEqual([title, series])
})

it('puts each paragraph of a review on its own line', async () => {
  // The boundary between two blocks becomes one line break, inline tags disappear without a trace,
  // and no break is left at the end.
  const row = await readRow('storygraph', storygraph, 'Tide,Jo Berg,,,read,,,,,"<div>Wet.</div><div>But <b>fine</b>.</div>"')
  expect(row?.review).toBe('Wet.\nBut fine.')
})

it('numbers volumes that only have the title of their series', async () => {
  // Volumes are numbered in the order of their series, not of the file: for Harbour they are
  // sorted to 1, 1, 1-2, 2. The first number, 1, is the one that keeps the plain title, so both
  // copies of it stay “Harbour” while the others get “1-2” and “2”. Tide starts with 7, so 7 is
  // its first number and isn't added. The books themselves keep the order of the file.
  const titles = ['Harbour (Harbour, #2)', 'Harbour (Harbour, #1)', 'Harbour (Harbour, #1)', 'Harbour (Harbour, #1-2)', 'Tide (Tide, #7)', 'Ebb (Ebb (2011), #1)', 'Ebb (Ebb (2011), #2)']
  const books = await readExport('goodreads', `Title,Author\n${titles.map(title => `"${title}",Jo Berg`).join('\n')}`)
  expect(books?.map(book => book.title)).toEqual(['Harbour 2', 'Harbour', 'Harbour', 'Harbour 1-2', 'Tide', 'Ebb', 'Ebb 2'])
})

it('reads the names of custom shelves, but not those of built-in ones', async () => {
  const shelvesOf = async (exclusive: string, ...names: string[]) =>
    (await readRow('goodreads', 'Title,Author,Exclusive Shelf,Bookshelves', `Tide,Jo Berg,${exclusive},"${names.join(', ')}"`))?.shelves
  // The letters and the emoji take 61 UTF-16 units. The emoji is dropped as a whole, as half of it
  // would be an invalid character.
  expect(await shelvesOf('to-read', 'to-read', 'sci-fi', `${'a'.repeat(59)}🌊`)).toEqual(['sci-fi', 'a'.repeat(59)])
  expect(await shelvesOf('dnf', 'dnf', 'holidays')).toEqual(['holidays'])
  expect(await shelvesOf('on-hold', 'on-hold', 'holidays')).toEqual(['holidays'])
  // Here “dnf” isn't the exclusive shelf, so it didn't decide the status and is kept like a custom
  // shelf.
  expect(await shelvesOf('read', 'dnf')).toEqual(['dnf'])
  expect((await readRow('storygraph', `${storygraph},Tags`, 'Tide,Jo Berg,,,read,,,,,,"cosy, book club"'))?.shelves)
    .toEqual(['cosy', 'book club'])
})

// Readings are sorted from old to new. The last read date is used if there are no ranges, so it
// doesn't add a second reading for the same day. A day that doesn't exist, a future day and a word
// are skipped. If a range ends before it starts, its end is kept and its start dropped.
it.each([
  ['2024/12/20-2025/01/04, 2021/02/01-2021/02/03', '', [['2021-02-01', '2021-02-03'], ['2024-12-20', '2025-01-04']]],
  ['2025/03/08', '2025/03/08', [[null, '2025-03-08']]],
  ['', '2025/03/08', [[null, '2025-03-08']]],
  ['2025/06/01-', '', [['2025-06-01', null]]],
  ['2025/02/30, 2031/01/01, soon', '', []],
  ['2025/03/08-2025/03/01', '', [[null, '2025-03-01']]],
])('reads the StoryGraph dates "%s" with the last read date "%s"', async (dates, last, expected) => {
  const row = await readRow('storygraph', storygraph, `Tide,Jo Berg,,audio,read,,${last},"${dates}",4.25,`)
  expect(row?.readings.map(({ startedOn, finishedOn }) => [startedOn, finishedOn])).toEqual(expected)
  expect(row).toMatchObject({ rating: 4.5, format: 'audio' })
})

/**
 * Dates must not contain commas, since the test below turns the commas of the file into
 * semicolons.
 */
const fileWithDates = (...dates: string[]) =>
  ['Title,Author,Date Read,Date Added', ...dates.map((date, at) => `Tide ${at},Jo Berg,${date},`)].join('\n')

// A number above 12 must be a day, which settles the order for the whole file: next to 8/14/2023,
// 3/8/2023 is 8 March, but next to 14-8-2023, 3-8-2023 is 3 August. If a file contains both
// orders, its clear dates are still read and the ambiguous one is left out.
it.each([
  [['14.08.2023', '03.08.2023'], ['2023-08-14', '2023-08-03']],
  [['8/14/2023', '3/8/2023', '3/8/23'], ['2023-08-14', '2023-03-08', '2023-03-08']],
  [['14-8-2023', '3-8-2023'], ['2023-08-14', '2023-08-03']],
  [['2023/8/3', '2023-08-14 00:00:00'], ['2023-08-03', '2023-08-14']],
  [['8/14/2023', '14/8/2023', '3/8/2023'], ['2023-08-14', '2023-08-14', undefined]],
])('reads the dates %o of a file that a spreadsheet has reformatted', async (dates, expected) => {
  const books = await readExport('goodreads', fileWithDates(...dates))
  expect(books?.map(book => book.readings[0]?.finishedOn)).toEqual(expected)
  expect(await readExport('goodreads', fileWithDates(...dates).replaceAll(',', ';'))).toEqual(books)
})

// Ratings are rounded to the nearest half, and upwards from the middle: 4.25 → 4.5. “04. Mai” is
// what a spreadsheet with German dates makes of 4.5, the fourth day of the fifth month.
it.each([['4.25', 4.5], ['"3,75"', 4], ['04. Mai', 4.5], ['0', null]])('rounds the rating %s to half stars', async (stars, rating) => {
  expect((await readRow('storygraph', storygraph, `Tide,Jo Berg,,,read,,,,${stars},`))?.rating).toBe(rating)
})

it('reads a file in which a spreadsheet has saved each line as a single value', async () => {
  const lines = [
    goodreads, '7,"Tide, Ebb",Jo Berg,,,="9780306406157",4,,,2025/03/08,,read,"Wet; but ""fine"""', '8,Flood,Jo Berg', '9,Sand,Jo Berg',
  ]
  // Splitting at semicolons imitates a spreadsheet that uses them as separators. The review
  // contains one, so its line is saved as two values, which must be joined again.
  const savedLines = lines.map(line => line.split(';').map(value => `"${value.replaceAll('"', '""')}"`).join(';'))
  const expected = await readExport('goodreads', lines.join('\n'))
  // Checks the plain file first. Otherwise the comparisons below would also pass if both variants
  // were misread in the same way.
  expect(expected).toMatchObject([{ title: 'Tide, Ebb', isbn: '9780306406157', review: 'Wet; but "fine"' }, { title: 'Flood' }, {}])
  expect(await readExport('goodreads', savedLines.join('\r\n'))).toEqual(expected)
  // Here the header is still intact and just the lines below it are wrapped in quotes.
  expect(await readExport('goodreads', [goodreads, ...savedLines.slice(1)].join('\r\n'))).toEqual(expected)
})

it.each([
  ['CRLF and LF', '\r\n', '\n'], ['LF and CRLF', '\n', '\r\n'], ['CR', '\r', '\r'], ['CR CR LF', '\r\r\n', '\r\r\n'],
])('reads every book of a file whose lines end with %s', async (_, firstEnd, otherEnd) => {
  // The quoted review contains both LF and CR, which must survive whichever line end the file
  // uses.
  const file = `Title,Author,My Review${firstEnd}Tide,Jo Berg,"Wet\nand\rcold"${otherEnd}Ebb,Jo Berg,"Dry"${otherEnd}`
  expect(await readExport('goodreads', file)).toMatchObject([{ title: 'Tide', review: 'Wet\nand\rcold' }, { title: 'Ebb', review: 'Dry' }])
})

it('treats a lone CR as a space if lines end with LF', async () => {
  expect(await readExport('goodreads', 'Title,Author\nHigh\rTide,Jo Berg\nEbb,Jo Berg')).toMatchObject([{ title: 'High Tide' }, { title: 'Ebb' }])
})

it('rejects a file if none of its dates can be read', async () => {
  // Each number could be a month, so nothing settles the order of day and month. Guessing could
  // store wrong dates for the whole library.
  expect(await readExport('goodreads', fileWithDates('3/8/2023', '4/5/2023'))).toBeNull()
  expect(await readExport('goodreads', fileWithDates('45152', ''))).toBeNull()
})

it('rejects a truncated file', async () => {
  const file = `${goodreads}\n${'8,Tide,Jo Berg,,="",="",0,Paperback,301,2025/01/03,2025/01/03,read,Fine\n'.repeat(2)}`
  expect(await readExport('goodreads', file.trim())).toHaveLength(2)
  // Cuts the last line off after “301,20”, in the middle of its first date. A missing line break
  // at the end, as in the check above, is fine.
  expect(await readExport('goodreads', file.slice(0, -30))).toBeNull()
})

it('rejects a file with too many lines before reading its books', async () => {
  // Unlike files of the wrong kind, which give null, a file that is too large throws an error.
  await expect(readExport('goodreads', `Title,Author\n${'a\n'.repeat(1_500_000)}`)).rejects.toThrow('too_large')
})

it('shortens titles and names to 500 characters', async () => {
  // The values are well below the limit of 50,000 characters for a column, so it is the shorter
  // limit for names that applies.
  const [book] = await readExport('goodreads', `Title,Author\n${'a'.repeat(5000)},${'b'.repeat(5000)}`) ?? []
  expect([book?.title.length, book?.authors[0]?.length]).toEqual([500, 500])
})

// The two services are told apart by “author” and “authors”, and by the column “read status”. The
// last file has “status” instead, so it isn't taken for a StoryGraph export.
it('rejects files that aren’t exports of the chosen service', async () => {
  for (const [source, text] of [
    ['goodreads', 'name,price\ntea,2'],
    ['storygraph', 'Title,Authors\n"never closed'],
    ['goodreads', ''],
    ['goodreads', `${storygraph}\nTide,Jo Berg`],
    ['storygraph', `${goodreads}\n1,Tide,Jo Berg`],
    ['storygraph', 'title,authors,isbn,status,format\nTide,Jo Berg,,read,paper'],
  ] as const) expect(await readExport(source, text)).toBeNull()
})
