/*
 * Sends small reading exports through the import API and checks what ends up in the library. A
 * test uploads a CSV, lets the background matching finish, commits the job, and then compares the
 * returned counts or the stored readings with the expected ones. The two files at the top share
 * most of their titles, so that one import has to complete the other, and both orders must lead to
 * `mergedReadings`. Further tests mix imports with changes that the reader made in Ruvo, which a
 * file may complete but not overwrite.
 */
import { sql } from 'drizzle-orm'
import { beforeEach, expect, it } from 'vitest'
import type { ImportSource } from '@contract/keys'
import type { ImportJob, ProgressResult, SearchResponse, UserBook } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { rows } from '../db'
import { importJobs, importRows, type ImportedRow } from '../db/schema'
import { addBook, addWork, setClock, useServer, type TestReader } from '../testing'
import { resumeImports } from './matchInBackground'
import { readExport } from './sources'

const server = useServer()
let ada: TestReader

// The files contain readings that finished on 2025/03/10. `parseDay` rejects days that lie more
// than 24 hours ahead, so the clock has to stand at that day or later.
beforeEach(async () => {
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

/**
 * Has 7999 characters: 1000 times 8, less the last space. The emoji counts as one of them but
 * takes two UTF-16 units, so a cut or count by `length` would give other numbers.
 */
const longReview = 'Waves 🌊 '.repeat(1000).trim()

/**
 * Each title is a case of its own, such as Gale, which is finished in one file and on the TBR in
 * the other. The comma at the end of both files matters: without that last empty value, the final
 * line would be shorter than the header, and `parseCsv` would reject the file as truncated.
 */
const files: Record<ImportSource, string> = {
  goodreads: `Title,Author,ISBN13,My Rating,Date Read,Exclusive Shelf,My Review
Calm,Mara Linden,,4,2021/05/01,read,${longReview}
Dune,Mara Linden,,5,,favourites,Sandy
Ebb,Mara Linden,,3,,to-read,From Jo
Foam,Mara Linden,,5,,to-read,Hyped
Fog,Mara Linden,,,,to-read,A present
Gale,Mara Linden,,4,2022/05/01,read,<spoiler>Windy</spoiler>
Kelp,Mara Linden,,4,,to-read,Green
Moor,Mara Linden,,,,on-hold,
Mud,Mara Linden,,1,,gave-up,
"Reef (Sea Comics (2011), #1)",Mara Linden,,,,read,
"Silt (Sea Comics (2011), #2)",Mara Linden,9780306406157,,,read,`,
  storygraph: `Title,Authors,Read Status,Last Date Read,Star Rating,Moods,Pace,Review
Calm,Mara Linden,read,2021/05/01,4.5,"tense, sad",slow,
Dune,Mara Linden,read,,4.5,funny,,
Ebb,Mara Linden,to-read,,,,,
Foam,Mara Linden,read,2024/05/01,2.5,sad,,<spoiler>Hyped but flat</spoiler>
Fog,Mara Linden,read,2024/06/01,,,,Dense
Gale,Mara Linden,to-read,2022/05/01,4,,,Windy
Kelp,Mara Linden,read,2023/05/01,4.5,dark,,
Tide,Mara Linden,read,,,dark,fast,`,
}

/**
 * The commit has to wait for the background work that the upload starts. Returns the numbers of
 * added and updated books, which the tests compare.
 */
async function importFile(source: ImportSource, csv = files[source]) {
  const { id } = await ada.post<ImportJob>('/imports', { source, csv })
  await waitForBackgroundWork()
  return ada.post(`/imports/${id}/commit`)
}

/** Returns each reading with its rating and review. Only the length of a long text is included. */
async function loadReadings(): Promise<string[]> {
  // `concat_ws` skips nulls, so `nullif` turns empty texts and moods into null to leave no double
  // spaces. The left join keeps readings without a review. Readings aren't filtered by reader, so
  // this suits tests in which just one reader has books.
  const readings = await rows<{ summary: string }>(server.db, sql`
    select concat_ws(' ', title || ':', status, left(finished_on::text, 4), rating,
      nullif(array_to_string(moods, '+'), ''), pace, case when spoiler then 'spoiler' end,
      case when length(text) > 99 then length(text)::text else nullif(text, '') end) as summary
    from user_books left join reviews on user_book_id = id`)
  // The query has no order, so the expected lists have to be in the order of this sort.
  return readings.map(({ summary }) => summary).sort()
}

/**
 * Calm has 4 stars in one file and 4.5 in the other, and keeps the half star. Foam's 5 stars and
 * "Hyped" are from before it was read, so they give way to the finished reading. Fog's note stays
 * above its review, and Gale's TBR entry becomes a second reading, a reread.
 */
const mergedReadings = [
  `Calm: read 2021 4.5 tense+sad slow ${[...longReview].length}`, 'Dune: read 4.5 funny Sandy', 'Ebb: tbr 3 From Jo',
  'Foam: read 2024 2.5 sad spoiler Hyped but flat', 'Fog: read 2024 A present\n\nDense', 'Gale: read 2022 4 spoiler Windy',
  'Gale: tbr', 'Kelp: read 2023 4.5 dark Green', 'Moor: paused', 'Mud: dnf 1', 'Reef: read', 'Silt: read',
  'Tide: read dark fast',
]

/**
 * Compares the readings as well as the counts, since a repeated import must neither report nor
 * make a change.
 */
async function expectNoChangeByAnotherImport() {
  for (const source of ['goodreads', 'storygraph'] as const) {
    expect(await importFile(source)).toEqual({ added: 0, updated: 0 })
  }
  expect(await loadReadings()).toEqual(mergedReadings)
}

it.each([['goodreads', 'storygraph'], ['storygraph', 'goodreads']] as const)(
  'merges the ratings and reviews of two files, beginning with %s', async (...sources) => {
    // One after the other, since the second import has to find the readings that the first has
    // committed.
    for (const source of sources) await importFile(source)
    expect(await loadReadings()).toEqual(mergedReadings)
    await expectNoChangeByAnotherImport()
  })

it.each([
  ['a review of the unfinished book', 'currently-reading', 'Slow start', 'Slow start'],
  ['a note from before the reading', 'to-read', 'From Jo', 'From Jo\n\nok'],
  ['a note that begins like the review', 'to-read', 'o', 'o\n\nok'],
])('keeps %s if another file has the finished book with a text', async (_, shelf, storedText, expectedText) => {
  const goodreads = `Title,Author,Exclusive Shelf,My Review\nFoam,Mara Linden,${shelf},${storedText}`
  // The book counts as added today, and `isEndOf` takes a finish before that day for an earlier
  // reading. So the finish is on the day of the test clock.
  const storygraph = 'Title,Authors,Read Status,Last Date Read,Review\nFoam,Mara Linden,read,2025/03/10,ok'
  // In the second round, the Goodreads file still has the book as unfinished. That outdated state
  // must not reopen it or add a reread, and StoryGraph has nothing left to update.
  for (const updated of [1, 0]) {
    await importFile('goodreads', goodreads)
    expect(await importFile('storygraph', storygraph)).toEqual({ added: 0, updated })
    expect(await loadReadings()).toEqual([`Foam: read 2025 ${expectedText}`])
  }
})

/** Imports the Goodreads file in the way of earlier versions, which cut or ignored some of its data. */
async function importWithEarlierVersion() {
  // Inserts the job and its rows directly, because an upload would parse the file in today's way.
  // No request has started the matching, so `resumeImports` has to do it.
  const [job] = await server.db.insert(importJobs).values({ userId: ada.id, source: 'goodreads' }).returning()
  const jobId = job?.id ?? ''
  const earlierRows = (await readExport('goodreads', files.goodreads) ?? []).map(asReadEarlier)
  await server.db.insert(importRows).values(earlierRows.map((row, place) => ({ jobId, place, row })))
  await resumeImports(server.services)
  await waitForBackgroundWork()
  await ada.post(`/imports/${jobId}/commit`)
  // Without this mark, the later imports can't tell by it that Calm's shortened review came from a
  // file.
  await server.db.execute(sql`update reviews set imported = false`)
}

/**
 * Unread books lose their rating and review, and the shelves of Dune, Moor and Mud count as the
 * TBR. Titles with nested parentheses are split at the inner one, which leaves "Reef (Sea Comics".
 * Reviews are cut to 1000 characters.
 */
function asReadEarlier(row: ImportedRow): ImportedRow {
  const wasUnread = row.status === 'tbr' || ['Dune', 'Moor', 'Mud'].includes(row.title)
  if (wasUnread) return { ...row, status: 'tbr', rating: null, review: '' }
  if (row.series) return { ...row, title: `${row.title} (Sea Comics`, series: row.series.replace('Sea Comics (', '') }
  return { ...row, review: [...row.review].slice(0, 1000).join('') }
}

it('completes a library from an earlier version without adding readings', async () => {
  await importWithEarlierVersion()
  expect(await loadReadings()).toEqual([
    'Calm: read 2021 4 1000', 'Dune: tbr', 'Ebb: tbr', 'Foam: tbr', 'Fog: tbr', 'Gale: read 2022 4 spoiler Windy', 'Kelp: tbr',
    'Moor: tbr', 'Mud: tbr', 'Reef (Sea Comics: read', 'Silt (Sea Comics: read',
  ])
  // Of the 11 books, Gale alone was already complete.
  expect(await importFile('goodreads')).toEqual({ added: 0, updated: 10 })
  // Tide is new, and Ebb has nothing to add. The other six are updated, including Gale, whose
  // reread counts as an update because the book is in the library already.
  expect(await importFile('storygraph')).toEqual({ added: 1, updated: 6 })
  await expectNoChangeByAnotherImport()
})

it('corrects a title from an earlier version for every reader', async () => {
  await importWithEarlierVersion()
  const bob = await server.reader('bob')
  const { results: [reef] } = await bob.get<SearchResponse>('/books/search?q=reef')
  // Bob's copy refers to the same work as Ada's. Her import has to rename that work under its old
  // ID, rather than create another one that only she would see.
  await bob.post('/library', { bookId: reef?.id, status: 'tbr', localDate: '2025-03-10' })
  await importFile('goodreads')
  const eva = await server.reader('eva')
  for (const reader of [bob, eva]) {
    expect(await reader.get('/books/search?q=reef')).toMatchObject({ results: [{ id: reef?.id, title: 'Reef' }] })
  }
})

it('adds the review to a note from the TBR if the book was begun in Ruvo', async () => {
  const file = 'Title,Author,Exclusive Shelf,Date Read,My Review\nFoam,Mara Linden,'
  await importFile('goodreads', `${file}to-read,,From Jo`)
  const [book] = await ada.get<[UserBook]>('/library')
  // The reading now begins on the day on which the file has it finished. `isEndOf` accepts a
  // finish on the first day, so the file ends this reading instead of adding one.
  await ada.patch(`/library/${book.id}`, { status: 'reading', localDate: '2025-03-10' })
  await importFile('goodreads', `${file}read,2025/03/10,ok`)
  expect(await loadReadings()).toEqual(['Foam: read 2025 From Jo\n\nok'])
})

const stars = { rating: 4, text: '', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'everyone', warnings: [] }

it('adds text and moods to stars that were posted in Ruvo, but only until the reader removes them', async () => {
  const id = await addBook(server.db, ada, { title: 'Foam' })
  await ada.put(`/library/${id}/review`, stars)
  await importFile('storygraph')
  // The reader's 4 stars outlast the 2.5 of the file, but the added text brings its spoiler mark
  // and a narrower visibility.
  expect(await ada.get(`/library/${id}/review`))
    .toEqual({ ...stars, text: 'Hyped but flat', spoiler: true, moods: ['sad'], visibility: 'friends' })

  // Saving the bare stars again removes the imported text and moods. Both files have a text for
  // Foam, and neither may bring it back.
  await ada.put(`/library/${id}/review`, stars)
  for (const source of ['storygraph', 'goodreads'] as const) await importFile(source)
  expect(await ada.get(`/library/${id}/review`)).toEqual(stars)
})

it('adds the review of a reread to its stars if an earlier import had a review of the first reading', async () => {
  const file = 'Title,Author,Exclusive Shelf,Date Read,My Review\nFoam,Mara Linden,read,'
  await importFile('goodreads', `${file}2021/05/01,Fresh`)
  const [{ book }] = await ada.get<[UserBook]>('/library')
  // The second file has the finish date of this reread, so its review belongs here and not to the
  // reading of 2021.
  const id = await addBook(server.db, ada, { workId: book.id, finishedOn: '2025-03-01', rereadIndex: 1 })
  await ada.put(`/library/${id}/review`, stars)
  await importFile('goodreads', `${file}2025/03/01,Stale`)
  expect(await loadReadings()).toEqual(['Foam: read 2021 Fresh', 'Foam: read 2025 4 Stale'])
})

it('adds moods to a review that was written in Ruvo, but keeps its text', async () => {
  const id = await addBook(server.db, ada, { title: 'Foam' })
  // The file's review is a spoiler, but since its text isn't used, neither the spoiler mark nor
  // the visibility changes.
  const review = { ...stars, text: 'Salty', visibility: 'private' }
  await ada.put(`/library/${id}/review`, review)
  await importFile('storygraph')
  expect(await ada.get(`/library/${id}/review`)).toEqual({ ...review, moods: ['sad'] })
})

const localDate = '2025-03-10'
const pageCountFiles = {
  goodreads: (shelf: string) => `Title,Author,Number of Pages,Exclusive Shelf\nFoam,Mara Linden,279,${shelf}`,
  storygraph: () => 'Title,Authors,Read Status\nFoam,Mara Linden,currently-reading',
}

it.each([
  ['is imported after the file without', ['storygraph', 'goodreads'], 'currently-reading'],
  ['is imported before the file without', ['goodreads', 'storygraph'], 'currently-reading'],
  ['still has the book on the TBR', ['storygraph', 'goodreads'], 'to-read'],
] as const)('uses the page count of a file that %s', async (_, sources, shelf) => {
  // Differs from the 279 pages in the file, so the percentage shows which count was used: page 270
  // is 97% of 279 pages, but 71% of 379.
  await addWork(server.db, 'Foam', { pages: 379 })
  for (const source of sources) await importFile(source, pageCountFiles[source](shelf))
  for (const source of sources) {
    expect(await importFile(source, pageCountFiles[source](shelf))).toEqual({ added: 0, updated: 0 })
  }
  const [{ id }] = await ada.get<[UserBook]>('/library')
  const { userBook } = await ada.post<ProgressResult>(`/library/${id}/progress`, { page: 270, minutes: 0, localDate })
  expect(userBook).toMatchObject({ pageCount: 279, percent: 97 })
})

// Progress ties the reading to the 379 pages of the work, even though the reader never entered
// that number.
it.each([
  ['entered another one', 'PATCH', '', { pageCount: 300 }, 300],
  ['read in the book', 'POST', '/progress', { page: 270, minutes: 0 }, 379],
] as const)('ignores the page count of a file if the reader has %s', async (_, method, path, body, pageCount) => {
  await addWork(server.db, 'Foam', { pages: 379 })
  await importFile('storygraph', pageCountFiles.storygraph())
  const [{ id }] = await ada.get<[UserBook]>('/library')
  await ada.send(method, `/library/${id}${path}`, { localDate, ...body })
  await importFile('goodreads', pageCountFiles.goodreads('currently-reading'))
  expect(await ada.get('/library')).toMatchObject([{ pageCount }])
})

it('keeps a rating that the reader has changed since its import', async () => {
  await importFile('goodreads', 'Title,Author,My Rating,Exclusive Shelf\nFoam,Mara Linden,4,read')
  const [{ id }] = await ada.get<[UserBook]>('/library')
  // An imported reading without a date of its own gets the current time. The clock moves on so
  // that the reader's change is later than the import; otherwise 4.5 could replace the rating, as
  // it does for Dune.
  setClock('2025-03-10T20:01:00Z')
  await ada.patch(`/library/${id}`, { localDate, rating: 5 })
  await importFile('storygraph', 'Title,Authors,Read Status,Star Rating\nFoam,Mara Linden,read,4.5')
  expect(await ada.get('/library')).toMatchObject([{ rating: 5 }])
})

it('calculates the percentage of a page as soon as a file has the page count', async () => {
  // The work has no page count, so page 93 has no percentage at first. With the 279 pages of the
  // file, it is 33%.
  const workId = await addWork(server.db, 'Foam')
  await addBook(server.db, ada, { workId, status: 'reading', progressPage: 93 })
  await importFile('goodreads', pageCountFiles.goodreads('currently-reading'))
  expect(await ada.get('/library')).toMatchObject([{ pageCount: 279, progressPage: 93, percent: 33 }])
})

it('updates the timestamp of a TBR book when an import marks it as DNF', async () => {
  // The first import dates the reading to 2018, when the book was added. The second one has to
  // replace that timestamp with the current time.
  const file = 'Title,Author,Date Added,Exclusive Shelf\nFoam,Mara Linden,2018/05/01,'
  await importFile('goodreads', `${file}to-read`)
  await importFile('goodreads', `${file}did-not-finish`)
  expect(await ada.get('/library')).toMatchObject([{ status: 'dnf', updatedAt: '2025-03-10T20:00:00.000Z' }])
})
