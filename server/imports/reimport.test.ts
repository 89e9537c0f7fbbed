import { sql } from 'drizzle-orm'
import { beforeEach, expect, it } from 'vitest'
import type { ImportSource } from '@contract/keys'
import type { ImportJob, SearchResponse } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { rows } from '../db'
import { importJobs, importRows, type ImportedRow } from '../db/schema'
import { addBook, setClock, useServer, type TestReader } from '../testing'
import { resumeImports } from './matchInBackground'
import { readExport } from './sources'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

const longReview = 'Waves 🌊 '.repeat(1000).trim()

const files: Record<ImportSource, string> = {
  goodreads: `Title,Author,ISBN13,My Rating,Date Read,Exclusive Shelf,My Review
Calm,Mara Linden,,4,2021/05/01,read,${longReview}
Dune,Mara Linden,,5,,favourites,Sandy
Ebb,Mara Linden,,3,,to-read,From Jo
Foam,Mara Linden,,5,,to-read,Hyped
Gale,Mara Linden,,4,2022/05/01,read,Windy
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
Gale,Mara Linden,to-read,2022/05/01,4,,,Windy
Kelp,Mara Linden,read,2023/05/01,4.5,dark,,
Tide,Mara Linden,read,,,dark,fast,`,
}

async function importFile(source: ImportSource, csv = files[source]) {
  const { id } = await ada.post<ImportJob>('/imports', { source, csv })
  await waitForBackgroundWork()
  return ada.post(`/imports/${id}/commit`)
}

/** Returns each reading with its rating and review. Only the length of a long text is included. */
async function loadReadings(): Promise<string[]> {
  const readings = await rows<{ summary: string }>(server.db, sql`
    select concat_ws(' ', title || ':', status, left(finished_on::text, 4), rating,
      nullif(array_to_string(moods, '+'), ''), pace, case when spoiler then 'spoiler' end,
      case when length(text) > 99 then length(text)::text else nullif(text, '') end) as summary
    from user_books left join reviews on user_book_id = id`)
  return readings.map(({ summary }) => summary).sort()
}

const mergedReadings = [
  `Calm: read 2021 4.5 tense+sad slow ${[...longReview].length}`, 'Dune: read 4.5 funny Sandy', 'Ebb: tbr 3 From Jo',
  'Foam: read 2024 2.5 sad spoiler Hyped but flat', 'Gale: read 2022 4 Windy', 'Gale: tbr',
  'Kelp: read 2023 4.5 dark Green', 'Moor: paused', 'Mud: dnf 1', 'Reef: read', 'Silt: read', 'Tide: read dark fast',
]

async function expectNoChangeByAnotherImport() {
  for (const source of ['goodreads', 'storygraph'] as const) {
    expect(await importFile(source)).toEqual({ added: 0, updated: 0 })
  }
  expect(await loadReadings()).toEqual(mergedReadings)
}

it.each([['goodreads', 'storygraph'], ['storygraph', 'goodreads']] as const)(
  'merges the ratings and reviews of two files, beginning with %s', async (...sources) => {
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
  const storygraph = 'Title,Authors,Read Status,Last Date Read,Review\nFoam,Mara Linden,read,2025/03/10,ok'
  for (const updated of [1, 0]) {
    await importFile('goodreads', goodreads)
    expect(await importFile('storygraph', storygraph)).toEqual({ added: 0, updated })
    expect(await loadReadings()).toEqual([`Foam: read 2025 ${expectedText}`])
  }
})

/** Imports the Goodreads file in the way of earlier versions, which cut or ignored some of its data. */
async function importWithEarlierVersion() {
  const [job] = await server.db.insert(importJobs).values({ userId: ada.id, source: 'goodreads' }).returning()
  const jobId = job?.id ?? ''
  const earlierRows = (await readExport('goodreads', files.goodreads) ?? []).map(asReadEarlier)
  await server.db.insert(importRows).values(earlierRows.map((row, place) => ({ jobId, place, row })))
  await resumeImports(server.services)
  await waitForBackgroundWork()
  await ada.post(`/imports/${jobId}/commit`)
  await server.db.execute(sql`update reviews set imported = false`)
}

function asReadEarlier(row: ImportedRow): ImportedRow {
  const wasUnread = row.status === 'tbr' || ['Dune', 'Moor', 'Mud'].includes(row.title)
  if (wasUnread) return { ...row, status: 'tbr', rating: null, review: '' }
  if (row.series) return { ...row, title: `${row.title} (Sea Comics`, series: row.series.replace('Sea Comics (', '') }
  return { ...row, review: [...row.review].slice(0, 1000).join('') }
}

it('completes a library from an earlier version without adding readings', async () => {
  await importWithEarlierVersion()
  expect(await loadReadings()).toEqual([
    'Calm: read 2021 4 1000', 'Dune: tbr', 'Ebb: tbr', 'Foam: tbr', 'Gale: read 2022 4 Windy', 'Kelp: tbr', 'Moor: tbr',
    'Mud: tbr', 'Reef (Sea Comics: read', 'Silt (Sea Comics: read',
  ])
  expect(await importFile('goodreads')).toEqual({ added: 0, updated: 9 })
  expect(await importFile('storygraph')).toEqual({ added: 1, updated: 5 })
  await expectNoChangeByAnotherImport()
})

it('corrects a title from an earlier version for every reader', async () => {
  await importWithEarlierVersion()
  const bob = await server.reader('bob')
  const { results: [reef] } = await bob.get<SearchResponse>('/books/search?q=reef')
  await bob.post('/library', { bookId: reef?.id, status: 'tbr', localDate: '2025-03-10' })
  await importFile('goodreads')
  const eva = await server.reader('eva')
  for (const reader of [bob, eva]) {
    expect(await reader.get('/books/search?q=reef')).toMatchObject({ results: [{ id: reef?.id, title: 'Reef' }] })
  }
})

it('adds moods to a review that was written in Ruvo, but keeps its text', async () => {
  const id = await addBook(server.db, ada, { title: 'Foam' })
  const review = { rating: 4, text: 'Salty', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'private', warnings: [] }
  await ada.put(`/library/${id}/review`, review)
  await importFile('storygraph')
  expect(await ada.get(`/library/${id}/review`)).toEqual({ ...review, moods: ['sad'] })
})
