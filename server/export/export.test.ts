/*
 * Tests the reader's data export through the HTTP API, and in one case by calling `exportJson`
 * directly. The CSV tests insert a few records and compare whole lines, while the JSON tests look
 * for lists that are missing, empty or contain data of others. For the latter,
 * `addReaderWithAllData` fills each list, mostly by sending the app's own calls. The last
 * comparison deletes one table's rows at a time and expects the file to change.
 */
import { randomUUID } from 'node:crypto'
import { sql, TransactionRollbackError } from 'drizzle-orm'
import { beforeEach, expect, test } from 'vitest'
import { now, utcDay } from '../clock'
import { rows } from '../db'
import { contactMatches, coverChoices, messages, notices, pictures, pictureSizes, readingLog, reviews, stamps } from '../db/schema'
import { addBook, addBuddyRead, addWork, befriend, setClock, useServer, type TestReader } from '../testing'
import { bodyFor, routesWhere, validQuery, idsFor, pathFor } from '../testing/everyCall'
import { addOwnedRecords, sampleParameters } from '../testing/samples'
import { exportJson } from './exportJson'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  // The expected `createdAt` and `exportedAt` values are this moment, and the list of stamps
  // depends on the current day too.
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

// Keeps the byte order mark, which `text()` would remove.
const download = async (path: string) =>
  Buffer.from(await (await ada.send('GET', path)).arrayBuffer()).toString()

test('CSV files have valid lines, and no formulas that a spreadsheet would run', async () => {
  // The title needs both protections, against formulas and for its quotes. One author's name
  // contains a comma, which forces quotes around the whole list of authors.
  const id = await addBook(server.db, ada, {
    title: '=HYPERLINK("http://x")', rating: 4.5, startedOn: '2025-03-01', finishedOn: '2025-03-04', pageCount: 240,
    work: { authors: ['Ana Sá', 'Bo, Jr.'], tags: ['sea', 'storm'] },
  })
  await server.db.insert(reviews).values({
    userBookId: id, text: '-1 “stars”,\r\nsaid nobody', spoiler: false, visibility: 'friends', moods: ['sad', 'funny'],
    warnings: [{ topic: 'war', strength: 'light' }],
  })
  // 1500 seconds are the 25 minutes that the tables of books, sessions and stamps all show. The
  // entry bypasses the API, and the book's progress stays at page 0.
  await server.db.insert(readingLog).values({
    userId: ada.id, userBookId: id, timed: true, day: '2025-03-03', seconds: 1500, startPage: 10, savedPage: 30,
    at: new Date('2025-03-03T19:00:00Z'), placedAt: new Date('2025-03-03T19:25:00Z'),
  })
  // The missing 4 March between the two stamps must appear in the file as a freeze.
  await server.db.insert(stamps).values([{ userId: ada.id, day: '2025-03-03' }, { userId: ada.id, day: '2025-03-05' }])
  await addBook(server.db, await server.reader('eve'), { title: 'Somebody else’s' })

  // The leading `=` first gets an apostrophe. Then the quotes inside are doubled and the whole
  // text is quoted.
  const title = '"\'=HYPERLINK(""http://x"")"'
  // This also splits at line breaks within quoted values, so the review below takes up two items.
  // The line break at the end of the file yields the empty last item.
  const table = async (set: string) => (await download(`/me/export?format=csv&set=${set}`)).split('\r\n')
  expect(await table('books')).toEqual([
    '\uFEFFtitle,authors,isbn,status,format,rating,startedOn,finishedOn,progressPage,pageCount,percent,minutesTotal,rereadIndex,shelves,tags,createdAt',
    `${title},"Ana Sá; Bo, Jr.",,read,,4.5,2025-03-01,2025-03-04,0,240,0,25,0,,sea; storm,2025-03-10T20:00:00.000Z`,
    '',
  ])
  expect((await table('sessions'))[1]).toBe(`2025-03-03,${title},2025-03-03T19:00:00.000Z,25,10,30`)
  expect((await table('reviews')).slice(1, 3)).toEqual([
    `${title},4.5,"'-1 “stars”,`, 'said nobody",sad; funny,,,war (light),2025-03-10T20:00:00.000Z',
  ])
  expect((await table('stamps')).slice(1)).toEqual([
    `2025-03-03,25,stamp,spring,${title}`, '2025-03-04,0,freeze,freeze,', '2025-03-05,0,stamp,spring,',
    '2025-03-06,0,freeze,freeze,', '',
  ])
})

test('the CSV file of sessions has the last page of each session, and splits its minutes at midnight', async () => {
  const userBookId = await addBook(server.db, ada, { status: 'reading', pageCount: 300 })
  // `durationS` is the length of the whole session, and `earlier` is the part before midnight. A
  // session with such a part belongs to 10 March, others to the day on which they started.
  const read = (startedAt: string, startPage: number, endPage: number, earlier?: object) => ada.post('/sessions', {
    id: randomUUID(), userBookId, startedAt, durationS: 1200, startPage, endPage, earlier,
    localDate: earlier ? '2025-03-10' : startedAt.slice(0, 10),
  })
  await read('2025-03-09T19:00:00.000Z', 0, 280)
  // Of these 20 minutes from 23:55, 5 count for 9 March and the other 15 for 10 March.
  await read('2025-03-09T23:55:00.000Z', 280, 280, { localDate: '2025-03-09', durationS: 300 })
  // Finishing the book moves the end of the latest session from page 280 to the last page, 300.
  await ada.patch(`/library/${userBookId}`, { status: 'read', localDate: '2025-03-10' })
  await read('2025-03-10T20:30:00.000Z', 300, 300)

  const [, ...rows] = (await download('/me/export?format=csv&set=sessions')).trim().split('\r\n')
  // Removes the title and the start time, which leaves the day, minutes, first page and last page.
  // The part before midnight has no last page.
  expect(rows.map(row => row.replace(/,[^,]+,[^,]+Z/, ''))).toEqual([
    '2025-03-09,20,0,280', '2025-03-09,5,280,', '2025-03-10,15,280,300', '2025-03-10,20,300,300',
  ])
})

test('the JSON file contains all of the reader’s own data, and no data of other readers', async () => {
  const eve = await server.reader('eve')
  await befriend(server.db, ada, eve)
  const workId = await addWork(server.db, 'The Harbour')
  const readId = await addBuddyRead(server.db, { workId, readers: [ada, eve] })
  // Both readers write in the same buddy read, so the export must select messages by author and
  // not just by read.
  await server.db.insert(messages).values([ada, eve].map(({ id, username }) =>
    ({ readId, authorId: id, topic: 0, body: `From ${username}` })))
  await addBook(server.db, ada, { workId, status: 'reading' })
  await addBook(server.db, eve, { title: 'Secret' })
  // This book is on no shelf, so its rating must appear in `quickRatings` instead of `library`.
  await ada.post('/discover/rate', { workId: await addWork(server.db, 'The Tide'), rating: 4 })
  const data = Buffer.alloc(100, 'a photo')
  const [picture] = await server.db.insert(pictures).values({ file: 'own.jpg', kind: 'photo', userId: ada.id }).returning()
  const photoId = picture?.id ?? ''
  await server.db.insert(pictureSizes).values({ pictureId: photoId, width: 384, type: 'image/jpeg', data })
  await server.db.insert(coverChoices).values({ userId: ada.id, workId, choice: 'photo', photoId })

  const text = await download('/me/export')
  const everything = JSON.parse(text) as Record<string, object>
  // Compares the complete set of names, so a list that is added or removed must be changed here
  // too.
  expect(Object.keys(everything).sort()).toEqual([
    'account', 'badges', 'blocks', 'challenges', 'clubs', 'contacts', 'coverChoices', 'coverReports', 'devices',
    'dismissedTips', 'exportedAt', 'feedback', 'follows', 'friendRequests', 'friends', 'goals', 'groupReads', 'homeBooks',
    'imports', 'library', 'messages', 'notifications', 'ownShelves', 'privacy', 'profile', 'quickRatings',
    'recommendations', 'sentNotifications', 'sessions', 'settings', 'shelfOrder', 'stampBooks', 'stampRules', 'stamps',
    'top5', 'votes', 'warnings',
  ])
  // Extra fields are ignored, but arrays must have the same length. A second message or library
  // book would fail here.
  expect(everything).toMatchObject({
    exportedAt: '2025-03-10T20:00:00.000Z',
    profile: { username: 'ada' },
    library: [{ title: 'The Harbour', status: 'reading', createdAt: '2025-03-10T20:00:00.000Z', review: null }],
    friends: [{ username: 'eve' }],
    groupReads: [{ title: 'The Harbour', status: 'joined' }],
    messages: [{ title: 'The Harbour', body: 'From ada' }],
    quickRatings: [{ title: 'The Tide', rating: 4 }],
    coverChoices: [{ title: 'The Harbour', choice: 'photo', photo: data.toString('base64') }],
  })
  expect(text).not.toMatch(/From eve|Secret|eve@|scrypt|token/i)
})

/** Calls that add something to a list of the export. Their order matters, since some would remove records of others. */
const callsThatAddData = [
  'PUT /goals/plan', 'PUT /top5/:year', 'PUT /challenges/:id/slots/:key', 'PUT /home/books', 'PATCH /stamps/:date',
  'POST /sessions', 'POST /discover/rate', 'POST /discover/dismiss', 'POST /books/:id/cover-report',
  'PUT /books/:id/cover-choice', 'PUT /authors/:id/follow', 'POST /social/recommendations', 'POST /social/polls/:id/vote',
  'POST /imports', 'POST /feedback', 'PUT /shelf/place', 'PUT /me/avatar',
]

/** Adds a reader with at least one entry in each list of the export. */
async function addReaderWithAllData(): Promise<TestReader> {
  // Drops the fixed time set before each test.
  setClock(null)
  const owner = await server.reader('owner')
  const ownedRecords = await addOwnedRecords(server.db, owner)
  const [invitedFriend, blocked, contact] = await Promise.all(['asked', 'blocked', 'contact'].map(name =>
    server.reader(name, { settings: { discoverableByContacts: true } })))
  const routes = new Map(routesWhere(() => true))
  for (const name of callsThatAddData) {
    const route = routes.get(name)
    // Sends the call once for each id that suits the route. An unknown route gives no responses,
    // so the check below fails with its name.
    const responses = route ? await Promise.all(idsFor(route, ownedRecords).map(id =>
      owner.send(route.method, pathFor(route, id) + validQuery, bodyFor(route, ownedRecords)))) : []
    expect(responses.some(response => response.ok), name).toBe(true)
  }
  // The request stays unanswered, so that `friendRequests` has an entry. The calls above don't
  // cover this list or those of the next three records.
  await owner.post('/social/friends', { userId: invitedFriend?.id })
  await owner.post('/me/blocks', { userId: blocked?.id })
  await server.db.insert(contactMatches).values({ userId: owner.id, contactId: contact?.id ?? '' })
  await server.db.insert(notices).values({ userId: owner.id, kind: 'buddyClub', key: '2025-03-09', sentAt: new Date() })
  return owner
}

test('each list in the JSON file contains the right books', async () => {
  const owner = await addReaderWithAllData()
  const everything = await owner.get<Record<string, object>>('/me/export')
  // Parts that aren't arrays, such as the profile, never count as empty.
  const isEmpty = (part: unknown) => Array.isArray(part) && part.length === 0
  expect(Object.keys(everything).filter(name => isEmpty(everything[name]))).toEqual([])
  expect(everything).toMatchObject({
    votes: [{ club: 'Her club', title: 'Hers alone' }],
    messages: [{ title: 'Hers alone' }],
    top5: [{ books: ['Her last'] }],
    ownShelves: [{ books: ['Hers alone'] }],
    quickRatings: [{ title: 'Another' }],
    shelfOrder: [{ shelf: 'reading', slot: 2, title: 'Hers alone' }],
  })
  // A null title would mean that an entry wasn't matched with its book.
  expect(JSON.stringify(everything)).not.toContain('"title":null')
  expect(JSON.stringify(everything)).not.toContain(sampleParameters.token)
})

/** The tables with a `user_id` that the JSON file leaves out, with the reason. */
const tablesLeftOut = {
  message_marks: 'They only store which messages are new.',
  password_resets: 'They only store hashes of the secret links in mails.',
  work_ratings: 'They are copies of the ratings in `library` and `quickRatings`.',
}

test('the JSON file contains data from every table with a user_id, except those left out for a reason', async () => {
  const owner = await addReaderWithAllData()
  // Stops the clock, because otherwise `exportedAt` would differ between the files and every table
  // would seem to be included.
  setClock(now())
  const completeFile = await exportJson(server.db, owner.id, utcDay())

  /** Returns an empty text if there is no export without the table, such as that of the settings. */
  const exportWithoutRowsOf = async (table: string) => {
    let file = ''
    await server.db.transaction(async tx => {
      await tx.execute(sql`delete from ${sql.identifier(table)} where user_id = ${owner.id}`)
      // The export must run in the transaction, since only there are the rows gone.
      file = await exportJson(tx, owner.id, utcDay()).catch(() => '')
      // Throws on purpose, which restores the rows for the next table. This is why the result is
      // kept in a variable outside. Any other error, such as a failed deletion, fails the test.
      tx.rollback()
    }).catch((error: unknown) => expect(error).toBeInstanceOf(TransactionRollbackError))
    return file
  }
  // Asking the database for its tables means that new ones are checked without a change here. The
  // sorting has to match the order of `tablesLeftOut`.
  const tables = await rows<{ name: string }>(server.db, sql`
    select table_name as name from information_schema.columns
    where table_schema = 'public' and column_name = 'user_id' order by table_name`)
  const missingTables: string[] = []
  for (const { name } of tables) {
    // An unchanged file means that the table contributes nothing, or that the reader has no rows
    // in it. `addReaderWithAllData` must therefore fill each exported table.
    if (await exportWithoutRowsOf(name) === completeFile) missingTables.push(name)
  }
  expect(missingTables).toEqual(Object.keys(tablesLeftOut))
})

test('an unknown or missing CSV table is rejected', async () => {
  expect(await ada.errorCode('GET', '/me/export?format=csv')).toBe('invalid_body')
  expect(await ada.errorCode('GET', '/me/export?format=csv&set=passwords')).toBe('invalid_body')
})
