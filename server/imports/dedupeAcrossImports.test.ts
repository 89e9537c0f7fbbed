/*
 * Uploads small CSV files of two services for one reader, commits them, and checks which rows end
 * up as the same book. The tables of title pairs run through `lines`, which writes one row for
 * each service, and `booksAfterBoth`, which imports both rows and counts the distinct books in the
 * library. The remaining tests write their rows by hand and compare the counts that a commit
 * returns. Every helper acts for the shared `ada`, and a commit must follow the background work of
 * its upload.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { ImportSource } from '@contract/keys'
import type { ImportJob, UserBook } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { setClock, useServer, type TestReader } from '../testing'

const server = useServer()
/**
 * Assigned again before each test. The helpers below read it when they are called, so they only
 * work inside a test.
 */
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

/**
 * A row may end before its last column. Most rows here stop after the shelf and so have no date
 * added, which leaves the finish date as the only date to compare.
 */
const heads: Record<ImportSource, string> = {
  goodreads: 'Title,Author,Additional Authors,ISBN13,Date Read,My Rating,Exclusive Shelf,Date Added',
  storygraph: 'Title,Authors,ISBN/UID,Last Date Read,Star Rating,Read Status,Date Added',
}

/**
 * Returns the commit as a function instead of running it, so that a test can upload a second file
 * before the first is committed.
 */
async function upload(source: ImportSource, lines: string[]) {
  const { id } = await ada.post<ImportJob>('/imports', { source, csv: [heads[source], ...lines].join('\n') })
  await waitForBackgroundWork()
  return () => ada.post(`/imports/${id}/commit`)
}

const importFile = async (source: ImportSource, lines: string[]) => (await upload(source, lines))()

const [isbn, otherIsbn] = ['9780306406157', '9780000000002']
/**
 * Eight days lie between the first two dates, which still count as one reading in the last test.
 * The third is almost three years earlier.
 */
const [day, dayNearby, otherDay] = ['2024/05/01', '2024/05/09', '2021/07/09']

/** Returns the lines of both services for a book, given as `Title / Author, Another`. `common` names equal fields. */
function lines(goodreads: string, storygraph: string, common: string) {
  const [title, names = 'Mara Linden'] = goodreads.split(' / ')
  const [author, ...others] = names.split(', ')
  const [otherTitle, otherNames = 'Mara Linden'] = storygraph.split(' / ')
  // With "author", neither condition below is met: ISBN and finish date both differ, so only title
  // and author can connect the rows. "copy" gives both rows the first ISBN, "day" gives both
  // 2024/05/01, and "copy and day" does both.
  return {
    goodreads: `"${title}",${author},"${others.join(', ')}",${isbn},${day},0,read`,
    storygraph: `"${otherTitle}","${otherNames}",${common.includes('copy') ? isbn : otherIsbn},`
      + `${common.includes('day') ? day : otherDay},,read`,
  }
}

async function booksAfterBoth(first: ImportSource, ...book: Parameters<typeof lines>) {
  const lineOf = lines(...book)
  for (const source of [first, first === 'goodreads' ? 'storygraph' : 'goodreads'] as const) {
    await importFile(source, [lineOf[source]])
  }
  // The library can list a book once per reading, and the rows may have finish dates in 2024 and
  // 2021. Counting book ids instead of entries keeps a second reading from looking like a second
  // book.
  return new Set((await ada.get<UserBook[]>('/library')).map(each => each.book.id))
}

// Either service may come first, since the longer title can then belong to the new row or to the
// earlier one.
describe.each(['goodreads', 'storygraph'] as const)('after an import from %s', first => {
  // The less the titles and authors agree, the more the rows must share. A generic subtitle such
  // as "A Novel" needs no further evidence, a real subtitle needs the same day, and a different
  // first author needs the same ISBN. Only with both the same ISBN and the same day may title and
  // author both be spelled differently.
  it.each([
    ['Tides, Fast and Slow', 'Tides, Fast & Slow', 'author'],
    ['The Adventures of Mara Linden', 'Adventures of Mara Linden', 'author'],
    ['Harbour, Vol. 2', 'Harbour: Volume Two', 'author'],
    ['Harbour, Tome 2', 'Harbour. Tom drugi', 'author'],
    ['Maré e Porto', 'Maré & Porto', 'author'],
    ['Fala i port', 'Fala & port', 'author'],
    ['The First Tide (Harbour Nights, #1)', 'Harbour Nights: The First Tide', 'author'],
    ['The First Tide (Harbour Nights, #1)', 'The First Tide: Harbour Nights', 'author'],
    ['Harbour', 'Harbour: A Novel', 'author'],
    ['Harbour / Mara E. Linden', 'Harbour / Mara Linden', 'author'],
    ['Harbour / J.R.R. Linden', 'Harbour / J. R. R. Linden', 'author'],
    ['Harbour / Mara Lindén, Jo Berg', 'Harbour / Jo Berg, Mara Linden', 'author'],
    ['Harbour: How the Sea Made Us', 'Harbour', 'day'],
    ['Harbour. How the Sea Made Us', 'Harbour', 'day'],
    ['The Harbour', 'Harbour', 'day'],
    ['Harbour Nights, tome 1 : La Marée', 'La Marée', 'day'],
    ['La marée (Harbour Nights, #1)', 'Harbour Nights, Livre 1 : La Marée', 'day'],
    ['Harbour, tome 1', 'Harbour 1', 'day'],
    ['Harbour, tome 2', 'Harbour II', 'day'],
    ['Harbour, or the Necessity of Tides', 'Harbour', 'copy'],
    ['Harbour', 'Harbour: A Memoir', 'copy'],
    ['Harbour / Mara Linden, Jo Berg', 'Harbour / Eva Storm, Mara Linden', 'copy'],
    ['The Colour of Tides', 'The Color of Tides / Mara Lynden', 'copy and day'],
  ])('recognises %s as %s if both have the same %s', async (...book) => {
    expect(await booksAfterBoth(first, ...book)).toHaveProperty('size', 1)
  })

  // Nearly all pairs share their finish date, so the date alone must not merge them. The
  // relaunched series shares nothing, because its volume number would match on the same day:
  // "Harbour, Vol. 1" is also the short title of "Harbour, Vol. 1: The New Tide".
  it.each([
    ['two volumes', 'Harbour, Vol. 1', 'Harbour, Vol. 2', 'day'],
    ['two volumes with bare numbers', 'Harbour 1', 'Harbour II', 'day'],
    ['a collection of all volumes and the last one', 'Harbour I-III', 'Harbour III', 'day'],
    ['a collection of two volumes and the second one', 'Harbour I i II', 'Harbour II', 'day'],
    ['a volume and the first one, which has no number', 'Harbour', 'Harbour: Volume Two', 'day'],
    ['a volume with a name and the first one, which has no number', 'Harbour', 'Harbour: Volume Two: The Last Tide', 'day'],
    ['a first volume and that of the relaunched series', 'Harbour, Vol. 1', 'Harbour, Vol. 1: The New Tide', ''],
    ['two volumes with names', 'Harbour: The First Tide', 'Harbour: The Last Tide', 'day'],
    ['a volume and the first one, which has the title of the series', 'Harbour (Harbour, #1)', 'Harbour: The Last Tide', 'day'],
    ['a collection of all volumes and the first one', 'Harbour: The Trilogy (Harbour, #1-3)', 'Harbour', 'day'],
    ['a book and its sequel', 'Harbour', 'Harbour Nights', 'day'],
    ['a novel and an anthology', 'Harbour', 'Harbour: Stories', 'day'],
    ['a novel and an anthology of several authors', 'Harbour', 'Harbour / Eva Storm, Mara Linden', 'day'],
    ['a book and its graphic novel', 'Harbour', 'Harbour: A Graphic Tale', 'day'],
    ['a book and its adaptation', 'Harbour', 'Harbour / Jo Berg, Mara Linden', 'day'],
    ['authors with the same surname', 'Harbour / Mara Linden', 'Harbour / Jo Linden', 'day'],
    ['authors with the same initial', 'Harbour / Mara Linden', 'Harbour / M. Linden', 'day'],
    ['father and son', 'Harbour / Jo Berg Linden', 'Harbour / Jo Berg Linden fils', 'day'],
  ])('adds separate books for %s: %s, %s', async (_, ...book) => {
    expect(await booksAfterBoth(first, ...book)).toHaveProperty('size', 2)
  })
})

// Four books share each date, so no finish date is unique and only titles that identify a volume
// may match. On the shelf "to-read" the finish date is empty, and the date added takes its place.
it.each([['read', day], ['to-read', '']])('recognises volumes that were finished or added on the same day, on the shelf "%s"', async (shelf, finishedOn) => {
  const addedOn = '2024/01/01'
  const goodreads = ['Tome 1 : La Marée', 'Tome 2 : Le Port', 'Tome 3', 'Tome 4 : Le Phare'].map(volume =>
    `"Harbour, ${volume}",Mara Linden,,,${finishedOn},0,${shelf},${addedOn}`)
  // The last title has neither series nor number. It can only match the name that follows the
  // number in "Tome 4 : Le Phare".
  const titles = ['Harbour: Volume One', 'Harbour: Volume Two', 'Harbour Volume Three: The Storm', 'Le Phare']
  const storygraph = titles.map(title => `${title},Mara Linden,,${finishedOn},,${shelf},${addedOn}`)
  expect(await importFile('goodreads', goodreads)).toEqual({ added: 4, updated: 0 })
  expect(await importFile('storygraph', storygraph)).toEqual({ added: 0, updated: 0 })
})

it.each(['before', 'after'])('matches a book to the row with its full title if the second file is uploaded %s the first commit', async uploadTime => {
  const areBothUploaded = uploadTime === 'before'
  const subtitled = 'Harbour: How the Sea Made Us,Mara Linden'
  const addFirst = await upload('goodreads', [`${subtitled},,,${day},0,read`])
  if (!areBothUploaded) await addFirst()
  // Both rows could be the earlier book: the first by its finish date, the second by its full
  // title. The full title wins, so "Harbour" becomes the one added book.
  const addSecond = await upload('storygraph', [`Harbour,Mara Linden,,${day},,read`, `${subtitled},,${dayNearby},,read`])
  if (areBothUploaded) await addFirst()
  expect(await addSecond()).toEqual({ added: 1, updated: 0 })
})

it('fills missing fields from the second file, and changes nothing if the files are imported again', async () => {
  const goodreads = ['Harbour,Mara Linden,,,,0,read', `Tide,Mara Linden,,,${day},4,read`]
  // "Harbour" has a date and a rating that the first file lacks, where 0 means unrated. "Tide"
  // contradicts the first file in both fields, and its earlier values must stay, so only one book
  // counts as updated.
  const storygraph = [`Harbour: A Novel,Mara Linden,,${day},4.5,read`, `Tide,Mara Linden,,${dayNearby},2,read`]
  expect(await importFile('goodreads', goodreads)).toEqual({ added: 2, updated: 0 })
  expect(await importFile('storygraph', storygraph)).toEqual({ added: 0, updated: 1 })
  const loadBooks = () => ada.get<UserBook[]>('/library')
  const books = await loadBooks()
  expect(books.map(each => [each.book.title, each.finishedOn, each.rating]).sort())
    .toEqual([['Harbour', '2024-05-01', 4.5], ['Tide', '2024-05-01', 4]])

  // The files still differ from the library, for example in the empty date of "Harbour" and the
  // rating 2 of "Tide". Neither may clear or replace a stored value.
  expect(await importFile('goodreads', goodreads)).toEqual({ added: 0, updated: 0 })
  expect(await importFile('storygraph', storygraph)).toEqual({ added: 0, updated: 0 })
  expect(await loadBooks()).toEqual(books)
})
