/*
 * Runs imports from the upload of a CSV file to the reader's library, through the HTTP routes of a
 * test server with a Postgres database. Most tests upload a file, wait until its rows are matched
 * in the background, commit the import and then compare the library. The tests control the clock,
 * so an import that waits for its next attempt is only due once a test moves the time forward or
 * requests a retry. Tests that need the outside catalogue put the address of the fake one into the
 * shared server's settings, and decide what it answers or whether it fails.
 */
import { sql } from 'drizzle-orm'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ImportSource } from '@contract/keys'
import type { BookReview, CustomShelf, ImportJob, SearchResponse, Top5List, UserBook } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { findOrAddWorks } from '../books/works'
import { ago, minuteMs } from '../clock'
import { homeBooks, importJobs, importRows, quickRatings, top5Books, type ImportedRow } from '../db/schema'
import { addBook, addWork, setClock, useServer, type TestReader } from '../testing'
import { useFakeCatalogue } from '../testing/fakeCatalogue'
import { resumeImports } from './matchInBackground'

const server = useServer()
const catalogue = useFakeCatalogue()
let ada: TestReader

beforeEach(async () => {
  // Several tests point this setting to the fake catalogue, so it is set again before each test.
  server.config.catalogueUrl = ''
  // The expected times of retries and the age of locks are counted from this moment.
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

/**
 * Rows may leave out columns at the end, so "Tide,Eva Storm" is a row with only a title and an
 * author.
 */
const head = 'Title,Author,ISBN13,My Rating,Date Read,Date Added,Exclusive Shelf,My Review\n'
/**
 * Doesn't wait for the matching. The job in the response was loaded before matching began, so its
 * rows still count as pending.
 */
const upload = (csv: string) => ada.post<ImportJob>('/imports', { source: 'goodreads', csv: head + csv })
const job = (id: string) => ada.get<ImportJob>(`/imports/${id}`)
const commit = (id: string) => ada.post(`/imports/${id}/commit`)

/**
 * Loads the job again after the background work, since the response to the upload can't contain
 * the results of the matching.
 */
async function uploadFile(source: ImportSource, csv: string): Promise<ImportJob> {
  const { id } = await ada.post<ImportJob>('/imports', { source, csv })
  await waitForBackgroundWork()
  return job(id)
}

const uploadAndMatch = (csv: string) => uploadFile('goodreads', head + csv)
/**
 * Resolves to the counts of the commit. These count works rather than readings, so a book with two
 * new readings is added once.
 */
const importFile = async (source: ImportSource, csv: string) => commit((await uploadFile(source, csv)).id)
const importLines = (csv: string) => importFile('goodreads', head + csv)

/**
 * Takes up only jobs that are due at the current time of the test clock, so move the clock first.
 */
async function retryDueImports() {
  await resumeImports(server.services)
  await waitForBackgroundWork()
}

// The outside catalogue isn't used here. For a book that no stored work matches, the row itself
// decides: with title, author and ISBN it is found, without the ISBN the reader has to review it,
// and a title alone isn't enough.
it.each([
  ['the ISBN of a work', 'Anything,Nobody,9780306406157', 'found'],
  ['title and author of a work', 'the QUIET harbour!,Linden Mara', 'found'],
  ['the second author of a work', 'The Quiet Harbour,Jo Berg', 'review'],
  ['another title of a work', 'De stille haven,Mara Lindén', 'found'],
  ['a generic subtitle', 'The Quiet Harbour: A Novel,Mara Linden', 'review'],
  ['only the initial of the author’s first name', 'The Quiet Harbour,M. Linden', 'review'],
  ['title, author and ISBN of an unknown book', 'Tide,Eva Storm,9780000000002', 'found'],
  ['title and author of an unknown book', 'Tide,Eva Storm', 'review'],
  ['only a title', 'Tide,', 'missing'],
])('resolves a row with %s (%s) as "%s"', async (_, row, state) => {
  await server.db.transaction(tx => findOrAddWorks(tx, [{
    title: 'The Quiet Harbour', otherTitles: ['De stille haven'], authors: [{ name: 'Mara Linden' }, { name: 'Jo Berg' }],
    editions: [{ isbn: '9780306406157' }],
  }]))
  // Each row has one state. As the total is 1, a count of 1 for the expected state leaves 0 for
  // the others.
  expect(await uploadAndMatch(row)).toMatchObject({ status: 'ready', total: 1, [state]: 1 })
})

it('adds new books, fills missing fields of existing ones, and adds nothing twice', async () => {
  const workId = await addWork(server.db, 'Here already', { pages: 200 })
  await addBook(server.db, ada, { workId, status: 'reading', startedOn: '2025-02-02', rating: null, format: 'audio' })
  // The first row belongs to the stored book, the next three are new, and the last one has no
  // title and can't be matched. This gives 3 added and 1 updated. A rating of 0 in the file means
  // that there is none.
  const { id } = await uploadAndMatch([
    'Here already,Mara Linden,,4,2025/03/01,2024/01/01,read,Good',
    'Tide,Eva Storm,,5,2025/02/28,2025/01/02,read,"Wet, but <spoiler>fine</spoiler>"',
    'Undated,Eva Storm,,0,,2025/01/03,read,',
    'Later,Eva Storm,,0,,2025/01/04,to-read,',
    ',Eva Storm,,,,,,',
  ].join('\n'))
  expect(await commit(id)).toEqual({ added: 3, updated: 1 })
  expect(await commit(id)).toEqual({ added: 0, updated: 0 })
  // The row without a title is still stored, but a committed import is only listed while it has
  // rows to retry.
  expect(await ada.get('/imports')).toEqual([])

  const books = await ada.get<UserBook[]>('/library')
  const book = (title: string) => books.find(each => each.book.title === title)
  expect(books).toHaveLength(4)
  // The file supplies the finish, rating and review. The start date and the format were there
  // before, so they stay.
  expect(book('Here already')).toMatchObject({
    status: 'read', startedOn: '2025-02-02', finishedOn: '2025-03-01', rating: 4, format: 'audio', hasReview: true,
  })
  // The creation time comes from the column "Date Added", as noon in UTC.
  expect(book('Tide')).toMatchObject({
    status: 'read', percent: 100, startedOn: null, finishedOn: '2025-02-28', rating: 5, format: null,
    createdAt: '2025-01-02T12:00:00.000Z',
  })
  expect(await ada.get<BookReview>(`/library/${book('Tide')?.id}/review`))
    .toMatchObject({ text: 'Wet, but fine', spoiler: true, rating: 5, visibility: 'friends' })
  expect(book('Undated')).toMatchObject({ status: 'read', finishedOn: null, rating: null })
  expect(book('Later')).toMatchObject({ status: 'tbr', percent: 0 })

  // This finish is 27 days before the stored one, within the 31 days that `areNear` allows, so the
  // row is about the same reading. The stored rating and review win, and nothing is left to
  // update.
  expect(await importLines('Tide,Eva Storm,,1,2025/02/01,2025/01/02,read,Worse')).toEqual({ added: 0, updated: 0 })
})

it('updates stored books that are finished or begun in the file', async () => {
  const workId = await addWork(server.db, 'Tide', { pages: 300 })
  const tbrWorkId = await addWork(server.db, 'Ebb')
  const id = await addBook(server.db, ada, {
    workId, status: 'reading', startedOn: '2025-01-05', progressPage: 40, private: true, privateAt: new Date(),
  })
  await addBook(server.db, ada, { workId: tbrWorkId, status: 'tbr' })
  const place = { userId: ada.id, place: 0, userBookId: id }
  await server.db.insert(homeBooks).values(place)
  // The same reading is put into the lists of two years, so that the import has to remove it from
  // one of them once the finish date is known.
  await server.db.insert(top5Books).values([{ ...place, year: 2024 }, { ...place, year: 2025 }])
  // The finish in 2025 completes the stored reading that began in January 2025. The one in 2024
  // lies before that start and needs a reading of its own.
  const file = 'Title,Authors,Read Status,Dates Read,Star Rating\n'
    + 'Tide,Mara Linden,read,"2024/02/01, 2025/02/01",4\nEbb,Mara Linden,currently-reading,2025/03/02-,'
  // The second round imports the same file again and must find nothing to do. In the first one,
  // the additional reading of 2024 counts as an update, since the reader already has the work.
  for (const updated of [2, 0]) expect(await importFile('storygraph', file)).toEqual({ added: 0, updated })
  const books = await ada.get<UserBook[]>('/library')
  // Books without a finish date sort last, since "9" comes after any year that starts with 2. The
  // reading added for 2024 is private like the stored one, and the rating goes to the last finish
  // only.
  expect(books.sort((a, b) => (a.finishedOn ?? '9').localeCompare(b.finishedOn ?? '9'))).toMatchObject([
    { status: 'read', finishedOn: '2024-02-01', rating: null, private: true },
    { id, status: 'read', startedOn: '2025-01-05', finishedOn: '2025-02-01', rating: 4, progressPage: 300, percent: 100, private: true },
    { status: 'reading', startedOn: '2025-03-02' },
  ])
  expect(await server.db.select().from(homeBooks)).toEqual([])
  const top5Sizes = [2024, 2025].map(async year => (await ada.get<Top5List>(`/top5/${year}`)).books.length)
  expect(await Promise.all(top5Sizes), 'the book is only shown in the top 5 of its year').toEqual([0, 1])
})

it('creates custom shelves, and adds books to those that the reader already has', async () => {
  const book = await addBook(server.db, ada, { workId: await addWork(server.db, 'Tide') })
  const { id: holidays } = await ada.post<CustomShelf>('/shelves', { name: 'Holidays', userBookIds: [book] })
  // The column with the shelves also repeats the status, here "read", which must not become a
  // custom shelf.
  const row = (title: string, ...names: string[]) => `${title},Mara Linden,read,"${['read', ...names].join(', ')}"`
  const manyNames = Array.from({ length: 60 }, (_, at) => `shelf ${at}`)
  const csv = ['Title,Author,Exclusive Shelf,Bookshelves',
    row('Tide', 'holidays', 'sci-fi'), row('Ebb', 'HOLIDAYS', 'sci-fi'), row('Flood', 'Sci-Fi', ...manyNames),
  ].join('\n')
  const shelves = () => ada.get<CustomShelf[]>('/shelves')
  for (const counts of [{ added: 2, updated: 1 }, { added: 0, updated: 0 }]) {
    const { id } = await uploadFile('goodreads', csv)
    // Uploading alone creates no shelves, so before the first commit there is only "Holidays".
    // Before the second one there are 50: "Holidays", "sci-fi" and 48 of the 60 numbered names.
    // The other names are dropped.
    expect(await shelves()).toHaveLength(counts.added ? 1 : 50)
    expect(await commit(id)).toEqual(counts)
    // Names are compared without regard to case, and the first spelling stays. "Holidays" already
    // had Tide and gains Ebb, while "sci-fi" gets all three books.
    expect((await shelves()).slice(0, 3)).toMatchObject([
      { id: holidays, name: 'Holidays', count: 2 }, { name: 'sci-fi', count: 3 }, { name: 'shelf 0', count: 1 },
    ])
  }
})

it('uses the quick rating for a finished book without a rating in the file', async () => {
  const [readWork, tbrWork] = [await addWork(server.db, 'Tide'), await addWork(server.db, 'Ebb')]
  const ratings = [readWork, tbrWork].map(workId => ({ userId: ada.id, workId, rating: 3.5 }))
  await server.db.insert(quickRatings).values(ratings)
  await importLines('Tide,Mara Linden,,0,,,read,\nEbb,Mara Linden,,0,,,to-read,')
  const books = await ada.get<UserBook[]>('/library')
  // A book on the TBR gets no rating, although a quick rating exists for its work.
  expect(books.map(({ status, rating }) => [status, rating]).sort()).toEqual([['read', 3.5], ['tbr', null]])
})

it('uses the page count of the reader’s copy', async () => {
  await addWork(server.db, 'Tide', { authors: ['Eva Storm'], pages: 200 })
  // The statuses differ, so the two rows become two readings of one work. Only the first row has a
  // page count. The other reading falls back to the 200 pages of the work.
  const csv = 'Title,Author,Number of Pages,Exclusive Shelf\nTide,Eva Storm,470,read\nTide,Eva Storm,,currently-reading'
  await importFile('goodreads', csv)
  const books = await ada.get<UserBook[]>('/library')
  expect(books.map(({ status, pageCount, progressPage }) => [status, pageCount, progressPage]))
    .toEqual([['reading', 200, 0], ['read', 470, 470]])
})

it('takes the title from the finished copy, not from one on the TBR', async () => {
  await server.db.transaction(tx => findOrAddWorks(tx, [{ title: 'Tide', otherTitles: ['Tij', 'Flut'], authors: [{ name: 'Eva Storm' }] }]))
  // The TBR row comes first in the file, so taking the title of the first row would give "Tij". It
  // adds no book of its own, since `collectReadings` merges it into the finished reading.
  await importLines('Tij,Eva Storm,,,,,to-read\nFlut,Eva Storm,,,,,read')
  expect((await ada.get<UserBook[]>('/library')).map(each => each.book.title)).toEqual(['Flut'])
})

it('updates the planner’s statistics after an import', async () => {
  await importLines('Tide,Eva Storm\nEbb,Eva Storm\nFlood,Eva Storm')
  // Postgres doesn't update this estimate with each insert, so the value 3 shows that the table
  // was analyzed after the books had been added.
  const { rows: [statistics] } = await server.db.execute(sql`select reltuples from pg_class where relname = 'user_books'`)
  expect(statistics).toEqual({ reltuples: 3 })
})

it('adds a separate reading for each range of dates', async () => {
  // The ranges of Tide are listed with the latest first, but the readings must be numbered from
  // the earliest. The rating belongs to the last one that is over.
  const csv = 'Title,Authors,Read Status,Dates Read,Star Rating\n'
    + 'Tide,Eva Storm,read,"2024/12/20-2025/01/04, 2021/02/01-2021/02/03",4.5\n'
    + 'Ebb,Eva Storm,currently-reading,"2020/01/01-2020/02/01, 2025/03/01-",\n'
    + 'Mud,Eva Storm,did-not-finish,2024/05/01-2024/05/09,1'
  expect(await importFile('storygraph', csv)).toEqual({ added: 3, updated: 0 })
  const books = await ada.get<UserBook[]>('/library')
  const readings = (title: string) => books.filter(each => each.book.title === title)
    .sort((a, b) => a.rereadIndex - b.rereadIndex)
    .map(({ status, startedOn, finishedOn, rating }) => [status, startedOn, finishedOn, rating])
  expect(readings('Tide')).toEqual([['read', '2021-02-01', '2021-02-03', null], ['read', '2024-12-20', '2025-01-04', 4.5]])
  expect(readings('Ebb')).toEqual([['read', '2020-01-01', '2020-02-01', null], ['reading', '2025-03-01', null, null]])
  // The last day of an abandoned book isn't a finish, so `finishedOn` stays null, but the reading
  // still takes the rating.
  expect(readings('Mud')).toEqual([['dnf', '2024-05-01', null, 1]])
})

it('adds every book of a file, but at most a hundred readings of each', async () => {
  // `Date.UTC` carries day numbers beyond the end of a month over to the next one. Day 0 is the
  // last day of the month before, so these are 3000 consecutive days from 2009-12-31.
  const days = Array.from({ length: 3000 }, (_, at) => new Date(Date.UTC(2010, 0, at)).toISOString().slice(0, 10).replaceAll('-', '/'))
  const books = ['Tide', 'Ebb', 'Flood'].map(title => `${title},Eva Storm,read,"${days.join(', ')}"`)
  const csv = ['Title,Authors,Read Status,Dates Read', ...books].join('\n')
  expect(await importFile('storygraph', csv)).toEqual({ added: 3, updated: 0 })
  // Each of the three works stops at `maxReadings`, which is 100. The limit applies to a work and
  // not to the file, so the later books aren't cut off.
  expect(await ada.get<UserBook[]>('/library')).toHaveLength(300)
})

it('adds separate books for rows that only share the start of their title, a series or an ISBN', async () => {
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  const isbns = ['9780306406157', '9780000000002']
  await server.db.transaction(tx => findOrAddWorks(tx, [
    { title: 'Harbour', authors: [{ name: 'Mara Linden' }], firstPublished: 2019, editions: isbns.map(isbn => ({ isbn })) },
    { title: 'Harbour: The First Tide', otherTitles: ['Harbour Nights'], authors: [{ name: 'Mara Linden' }] },
    { title: 'Harbour: The Last Tide', otherTitles: ['Harbour Nights'], authors: [{ name: 'Mara Linden' }] },
  ]))
  // The outside catalogue has only one work for all of them.
  const onlyWork = { key: '/works/OL1W', title: 'Harbour', author_name: ['Mara Linden'], isbn: isbns }
  catalogue.works = Object.fromEntries([...isbns, 'Harbour', 'Harbour Nights'].map(query => [query, [onlyWork]]))
  const titles = ['Harbour', 'Harbour: A Graphic Tale', 'Harbour: Book 2', 'Harbour: The First Tide', 'Harbour Nights']
  // Only the first two rows get an ISBN. The second of them has the ISBN of "Harbour" but the
  // title of a different book.
  const rows = titles.map((title, at) => `${title},Mara Linden,${isbns[at] ?? ''},,,,read`)
  expect(await importLines(rows.join('\n'))).toEqual({ added: 5, updated: 0 })
  expect((await ada.get<UserBook[]>('/library')).map(each => each.book.title).sort()).toEqual([...titles].sort())
})

// An ISBN may connect two entirely different titles, such as "Hafen" and "Harbour". It doesn't
// count if the title in the file points to several books or to a collection.
it.each([
  ['Hafen', 'matches'],
  ['Tide and Harbour', 'doesn’t match'],
  ['"Harbour Nights (Harbour Nights, #1-3)"', 'doesn’t match'],
  ['Collected Tales', 'doesn’t match'],
  ['Ebb and Other Tales', 'doesn’t match'],
])('a row with the title %s %s the work Harbour with the same ISBN', async (title, outcome) => {
  const [harbour] = await server.db.transaction(tx => findOrAddWorks(tx, [
    { title: 'Harbour', authors: [{ name: 'Mara Linden' }], editions: [{ isbn: '9780306406157' }] },
  ]))
  await importLines(`${title},Mara Linden,9780306406157,,,,read`)
  const [userBook] = await ada.get<[UserBook]>('/library')
  expect(userBook.book.id === harbour ? 'matches' : 'doesn’t match').toBe(outcome)
})

it.each([
  ['follows the name of the series', '"Harbour Nights: The First Tide (Harbour Nights, #1)",Mara Linden,2019'],
  ['has a generic subtitle', 'The First Tide: Roman,Mara Linden,'],
])('matches the first volume if its title %s', async (_, row) => {
  // Both volumes share the author, the year and the name of the series as another title, so only
  // the volume's own title can tell them apart.
  const [first] = await server.db.transaction(tx => findOrAddWorks(tx, ['The First Tide', 'The Last Tide'].map(title => ({
    title, otherTitles: ['Harbour Nights'], authors: [{ name: 'Mara Linden' }], firstPublished: 2019,
  }))))
  const csv = `Title,Author,Original Publication Year,Exclusive Shelf\n${row},read`
  await importFile('goodreads', csv)
  expect((await ada.get<UserBook[]>('/library')).map(each => each.book.id)).toEqual([first])
})

it('finds an imported copy by its ISBN, unless the ISBN belongs to another book', async () => {
  await addWork(server.db, 'Tide')
  await importLines('Tide,Mara Linden,9780306406157,,,,read\nKnitting,Jo Berg,9780000000002,,,,read')
  const odyssey = { key: '/works/OL1W', title: 'The Odyssey', author_name: ['Homer'], isbn: ['9780000000002'] }
  catalogue.works = { 9780000000002: [odyssey] }
  // The catalogue is switched on only after the import, so the ISBNs of both rows were stored
  // without asking it. The scan of the second one then has to prefer the catalogue's answer to the
  // imported book.
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  const scan = async (isbn: string) =>
    (await ada.get<SearchResponse>(`/books/search?q=${isbn}`)).results.map(book => book.title)
  expect(await scan('9780306406157')).toEqual(['Tide'])
  expect(await scan('9780000000002')).toEqual(['The Odyssey'])
})

it('keeps all date ranges if another row of the same work has none', async () => {
  // The row without dates becomes a reading that may have any end, so the range of 2021 is merged
  // into it. From then on its end is 2021-02-03, which differs from 2025-01-04, so the second
  // range is added as another reading.
  const csv = 'Title,Authors,Read Status,Dates Read\nTide,Eva Storm,read,\n'
    + 'Tide,Eva Storm,read,"2021/02/01-2021/02/03, 2024/12/20-2025/01/04"'
  expect(await importFile('storygraph', csv)).toEqual({ added: 1, updated: 0 })
  const books = await ada.get<UserBook[]>('/library')
  expect(books.map(book => book.startedOn).sort()).toEqual(['2021-02-01', '2024-12-20'])
})

it('adds nothing if the same file is imported again', async () => {
  const file = 'Tide,Eva Storm,,5,2021/03/01,,read,Wet\nTide,Eva Storm,,,2024/05/01,,read,\nTide,Eva Storm,,,,,did-not-finish,'
  expect(await importLines(file)).toEqual({ added: 1, updated: 0 })
  expect(await importLines(file)).toEqual({ added: 0, updated: 0 })
})

it('adds a separate reading for each row of a work, even if one is matched later', async () => {
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  catalogue.broken = true
  await addWork(server.db, 'Tide')
  const read = (title: string, day: string) => `${title},Mara Linden,,,${day},2020/01/01,read,`
  // The first and last rows have the same finish and give one reading. "Tij" is unknown and the
  // catalogue is down, so this row is left for a retry.
  const { id } = await uploadAndMatch([
    read('Tide', '2024/05/01'), read('TIDE', '2021/03/01'), read('Tij', '2022/07/01'), read('Tide', '2024/05/01'),
  ].join('\n'))
  expect(await commit(id)).toEqual({ added: 1, updated: 0 })

  const tide = { key: '/works/OL1W', title: 'Tide', author_name: ['Mara Linden'] }
  Object.assign(catalogue, { broken: false, works: { Tij: [{ ...tide, key: '/works/OL2W', title: 'Tij' }] } })
  await server.db.transaction(tx => findOrAddWorks(tx, [{ title: 'Tide', otherTitles: ['Tij'], authors: [{ name: 'Mara Linden' }] }]))
  // The import is already committed, so the row found by this retry is added without another
  // commit.
  await ada.post(`/imports/${id}/retry`)
  await waitForBackgroundWork()
  const books = await ada.get<UserBook[]>('/library')
  // The late reading of 2022 must be numbered between the two that were added before, not after
  // them.
  expect(books.sort((a, b) => a.rereadIndex - b.rereadIndex).map(book => book.finishedOn))
    .toEqual(['2021-03-01', '2022-07-01', '2024-05-01'])
})

it('retries at increasing intervals while the outside catalogue is unavailable', async () => {
  await addWork(server.db, 'Here already')
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  catalogue.broken = true
  const { id } = await uploadAndMatch('Here already,Mara Linden\nTide,Eva Storm\n,Nobody,9780000000002')
  // The stored work is found without the catalogue. The other two rows wait for it, even the one
  // without a title, whose ISBN the catalogue might know.
  expect(await job(id)).toMatchObject({ status: 'retrying', found: 1, retrying: 2, nextAttemptAt: '2025-03-10T20:05:00.000Z' })

  // Rows that were found can be added. The others stay.
  expect(await commit(id)).toEqual({ added: 1, updated: 0 })
  // Rows that were added no longer count, so the total falls from 3 to 2.
  expect(await ada.get('/imports')).toMatchObject([{ total: 2, found: 0, retrying: 2 }])

  // The waiting time doubles with each failure: 5 minutes until 20:05, then 10, 20, 40 and 80
  // minutes.
  for (const next of ['20:15', '20:35', '21:15', '22:35']) {
    setClock((await job(id)).nextAttemptAt)
    await retryDueImports()
    expect((await job(id)).nextAttemptAt).toBe(`2025-03-10T${next}:00.000Z`)
  }

  Object.assign(catalogue, { broken: false, works: { Tide: [{ key: '/works/OL1W', title: 'Tide', author_name: ['Eva Storm'] }] } })
  await ada.post(`/imports/${id}/retry`)
  await waitForBackgroundWork()
  // Tide was found and added. The row without a title remains as missing, since the catalogue now
  // answers but doesn't know the ISBN.
  expect(await job(id)).toMatchObject({ status: 'ready', total: 1, missing: 1, nextAttemptAt: null })
  expect(await ada.get('/imports')).toEqual([])
  expect(await ada.get('/library')).toHaveLength(2)
})

it('adds late matches automatically, but doesn’t recreate a deleted shelf', async () => {
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  catalogue.broken = true
  await addWork(server.db, 'Tide')
  const csv = 'Title,Author,Exclusive Shelf,Bookshelves\n'
    + 'Tide,Mara Linden,read,"deleted, kept"\nEbb,Mara Linden,read,"deleted, kept, late"'
  const { id } = await uploadFile('goodreads', csv)
  await commit(id)
  const shelves = () => ada.get<CustomShelf[]>('/shelves')
  // "late" is only named by the row that isn't matched yet, so the commit doesn't create it.
  expect(await shelves()).toMatchObject([{ name: 'deleted', count: 1 }, { name: 'kept', count: 1 }])
  await ada.delete(`/shelves/${(await shelves())[0]?.id}`)

  const ebb = { key: '/works/OL1W', title: 'Ebb', author_name: ['Mara Linden'] }
  Object.assign(catalogue, { broken: false, works: { Ebb: [ebb] } })
  setClock((await job(id)).nextAttemptAt)
  await retryDueImports()
  expect(await ada.get('/library')).toHaveLength(2)
  // "late" is new to this import and is created now. "deleted" was created by the commit before,
  // so its absence means that the reader doesn't want it.
  expect(await shelves()).toMatchObject([{ name: 'kept', count: 2 }, { name: 'late', count: 1 }])
})

it('postpones the remaining rows if the outside catalogue rejects requests for a minute', async () => {
  await addWork(server.db, 'Here already')
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  // There are far more rejections than the test can use up, so the catalogue never starts to
  // answer.
  catalogue.errorStatuses = Array.from({ length: 100_000 }, () => 429)
  const unknown = Array.from({ length: 30 }, (_, at) => `Tide ${at},Eva Storm`)
  const { id } = await upload([...unknown, 'Here already,Mara Linden'].join('\n'))
  // Waits for a second request, so that the job is in the middle of its attempts when its status
  // is checked.
  await vi.waitFor(() => expect(catalogue.requestedPaths.length).toBeGreaterThan(1))
  expect(await job(id)).toMatchObject({ status: 'matching' })

  // The negative duration makes `ago` return a time one minute ahead. The matching measures its
  // waiting time with this clock, which wouldn't move on by itself. The interval is cleared even
  // if the work fails, so that it can't disturb later tests.
  const clockTicks = setInterval(() => { setClock(ago(-minuteMs)) }, 50)
  await waitForBackgroundWork().finally(() => clearInterval(clockTicks))
  // The last row needs no catalogue and is still found, although the rows before it were
  // postponed.
  expect(await job(id)).toMatchObject({ status: 'retrying', retrying: 30, found: 1 })
  expect(await commit(id)).toEqual({ added: 1, updated: 0 })
})

it('stops retrying after the fifth attempt', async () => {
  server.config.catalogueUrl = catalogue.address
  catalogue.broken = true
  const { id } = await uploadAndMatch('Tide,Eva Storm')
  // The upload makes an attempt of its own, and these five retries follow it. After the last one,
  // the row is treated like any unknown book with a title and author, and goes to review.
  for (let tries = 0; tries < 5; tries++) {
    setClock((await job(id)).nextAttemptAt)
    await retryDueImports()
  }
  expect(await job(id)).toMatchObject({ status: 'ready', review: 1, retrying: 0 })
})

it('resumes the job of a stopped server, and rejects another file of the same service until then', async () => {
  // Inserted directly, with a lock that was renewed 30 seconds before the time of the test clock,
  // as if another server were working on it.
  const [abandonedJob] = await server.db.insert(importJobs)
    .values({ userId: ada.id, source: 'goodreads', workedAt: new Date('2025-03-10T19:59:30Z') }).returning()
  const id = abandonedJob?.id ?? ''
  const row: ImportedRow = {
    title: 'Tide', authors: ['Eva Storm'], isbn: null, status: 'read', rating: null, readings: [], addedOn: null,
    format: 'paper', review: '',
  }
  await server.db.insert(importRows).values(Array.from({ length: 30 }, (_, place) => ({ jobId: id, place, row })))
  // The file has no rows, but the pending rows of the running job are enough to reject it.
  expect(await ada.errorCode('POST', '/imports', { source: 'goodreads', csv: head })).toBe('import_running')
  expect(await ada.errorCode('POST', `/imports/${id}/commit`)).toBe('import_running')
  // Imports only block others from the same service.
  expect(await ada.post('/imports', { source: 'storygraph', csv: 'Title,Authors,Read Status' })).toMatchObject({ total: 0, status: 'ready' })

  // The other server renewed its lock only half a minute ago.
  await retryDueImports()
  expect(await job(id)).toMatchObject({ status: 'matching', pending: 30 })

  // The lock is now 90 seconds old and counts as abandoned, so this server may take over the job.
  setClock('2025-03-10T20:01:00Z')
  await retryDueImports()
  expect(await job(id)).toMatchObject({ status: 'ready', total: 30, pending: 0, review: 30 })
  // All 30 rows describe the same undated reading, so they add a single book.
  expect(await commit(id)).toEqual({ added: 1, updated: 0 })
})

it('rejects another file of the same service while books are being added', async () => {
  const titles = Array.from({ length: 600 }, (_, at) => `Tide ${at},Eva Storm`)
  const { id } = await uploadAndMatch(titles.join('\n'))
  // Isn't awaited yet, since the next upload has to arrive while the commit is running.
  const pendingCommit = commit(id)
  // Rows leave the total as they are added, so a value below 600 shows that the commit has begun.
  // The short interval and the many rows make it likely that it is still running then.
  await vi.waitFor(async () => expect((await job(id)).total).toBeLessThan(600), { interval: 1, timeout: 20_000 })
  expect(await ada.errorCode('POST', '/imports', { source: 'goodreads', csv: head })).toBe('import_running')
  expect(await pendingCommit).toEqual({ added: 600, updated: 0 })
  // Once the commit is over, its lock no longer blocks a new upload.
  expect(await upload('')).toMatchObject({ total: 0 })
})

it('closes an import without any matches when the reader commits it', async () => {
  // A title without an author can't be matched, so the import has nothing to add.
  const { id } = await uploadAndMatch('Tide,')
  expect(await ada.get('/imports')).toMatchObject([{ missing: 1 }])
  expect(await commit(id)).toEqual({ added: 0, updated: 0 })
  expect(await ada.get('/imports')).toEqual([])
})
