/*
 * Holds what a test needs to call routes it knows nothing about: parameters, a valid body by
 * method and path, the routes open to strangers, and records of one reader. `addOwnedRecords`
 * stores the records and returns their ids, from which the functions in `sampleBodies` build their
 * bodies. Both halves share the constants at the top, so a token or day in a request matches a
 * stored row. The records must therefore exist before such a body is built.
 */
import { randomUUID } from 'node:crypto'
import { eq } from 'drizzle-orm'
import sharp from 'sharp'
import { addDays } from '@contract/days'
import { addAccount } from '../account/signIn'
import { utcDay } from '../clock'
import type { Db } from '../db'
import {
  challenges, customShelves, importJobs, passwordResets, pictures, reviews, sessions, shareLinks, shelfBooks,
  stamps, workAuthors, works,
} from '../db/schema'
import { hashToken } from '../http/access'
import { addBook, addWork, idOf } from './addBook'
import { befriend, password, type TestReader } from './people'
import { addClub } from './sharedReads'

/**
 * Read once while the module loads, so parameters, bodies and stored rows agree on the day.
 * Setting the clock later in a test doesn't move it.
 */
const today = utcDay()
/**
 * Stays a string, because path parameters are strings: `2025-03-03` gives `'2025'`. Bodies and
 * rows that need a number convert it with `Number(year)`.
 */
const year = today.slice(0, 4)
/**
 * The plain token, as the body of the confirm route sends it. `addOwnedRecords` stores its hash,
 * so both must use this constant, or the request would name a reset that isn't stored.
 */
const resetToken = 'a token from a mail'
/**
 * Unlike the reset token, this one is stored as it is. It is also the `token` in
 * `sampleParameters`, so a path with that parameter leads to the owner's share link.
 */
const linkToken = 'AbCdEfGhIjKlMnOpQrStUv'
/**
 * A real JPEG, so that code which decodes the upload gets a picture. At 8 by 12 pixels it has the
 * 2:3 shape of a cover and keeps the bodies short.
 */
const photo = sharp({ create: { width: 8, height: 12, channels: 3, background: '#3B5BA5' } }).jpeg()
/**
 * Importing modules wait here until the picture is encoded. The result is bare base64, without a
 * `data:` prefix.
 */
const image = (await photo.toBuffer()).toString('base64')

/** A valid value for every query parameter and every path parameter that isn't an id. */
export const sampleParameters: Record<string, string> = {
  today, date: today, from: today, to: today, month: today.slice(0, 7), year, username: 'owner', token: linkToken,
  index: '0', key: 'H', q: 'owner', tab: 'reading', topic: '0', season: 'winter', lang: 'en', a: `year:${year}`,
  b: 'friend:owner',
}

/**
 * A valid body for every route that takes one, or a function if the body contains ids. The tests of all routes send
 * these bodies as their owner and as a stranger, and with invalid fields. Add the bodies of new routes here.
 */
export const sampleBodies: Record<string, object | ((records: OwnedRecordIds) => object)> = {
  'POST /auth/register': { email: 'new@example.org', username: 'new', displayName: 'New', password: 'long enough' },
  'POST /auth/login': { login: 'owner', password },
  'POST /auth/password-reset': { email: 'new@example.org' },
  'POST /auth/password-reset/confirm': { token: resetToken, password: 'long enough' },
  'PATCH /me': { displayName: 'New', username: 'new', bio: 'x', instagram: 'x', goodreads: 'x' },
  'PATCH /me/settings': {
    locale: 'nl', theme: 'dark', favouriteGenres: ['crime'], reminderTime: '08:00', dailyGoalMinutes: 30,
    homeBlocks: [{ key: 'goals', visible: true }],
  },
  'PUT /me/time-zone': { timeZone: 'Europe/Amsterdam' },
  'PUT /me/avatar': { image },
  'POST /me/email': { email: 'new@example.org', password },
  'POST /me/password': { currentPassword: password, newPassword: 'long enough' },
  'POST /me/delete': { password },
  'PATCH /me/notifications': { reminderTime: '08:00', quietFrom: '22:00', streakRisk: true },
  'PATCH /me/privacy': { shelvesVisibility: 'friends', discoverableByContacts: true },
  'PATCH /me/warning-prefs': { display: 'tap', avoidTopics: ['war'], warnOnAdd: true, markInSearch: true },
  'POST /library': ({ otherWorkId }) => ({
    bookId: otherWorkId, status: 'read', localDate: today, scanned: true, format: 'audio', startedOn: today, finishedOn: today,
  }),
  'PATCH /library/:id': {
    localDate: today, status: 'read', startedOn: today, finishedOn: today, format: 'ebook', pageCount: 300, rating: 4.5,
    coverColor: '#AABBCC',
  },
  'PUT /library/:id/private': { private: true },
  'POST /library/:id/progress': { page: 20, minutes: 10, percent: 5, localDate: today, at: `${today}T00:00:00.000Z` },
  'PUT /library/:id/review': {
    rating: 4, text: 'x', spoiler: false, moods: ['sad'], pace: 'slow', drivenBy: 'both', visibility: 'friends',
    warnings: [{ topic: 'war', strength: 'light' }],
  },
  'POST /sessions': ({ userBookId }) => ({
    id: randomUUID(), userBookId, startedAt: `${today}T00:00:00.000Z`, durationS: 180, startPage: 0, endPage: 5,
    localDate: today, earlier: { localDate: addDays(today, -1), durationS: 60 }, save: 1,
  }),
  'PUT /home/books': ({ userBookId }) => ({ chosen: [userBookId] }),
  'PUT /goals/plan': { year: 2025, booksPerYear: 12, dailyMinutes: 20, pagesPerWeek: 100, today },
  'PUT /me/goals': { year: 2025, booksPerYear: 12, dailyMinutes: 20 },
  'PATCH /streak': { kind: 'weekly', threshold: 'page', freezes: false, today },
  'PATCH /stamps/:date': ({ finishedId }) => ({ userBookId: finishedId }),
  'PUT /top5/:year': ({ finishedId }) => ({ userBookIds: [finishedId] }),
  'PATCH /shelf/settings': { sort: 'alpha', caseOrder: 'oldest', display: 'covers', showStats: false, skin: 'cozy' },
  'PUT /shelf/place': ({ userBookId }) => ({ tab: 'reading', userBookId, slot: 2, layout: [null, userBookId] }),
  'POST /shelves': ({ userBookId }) => ({ name: 'x', userBookIds: [userBookId] }),
  'PUT /shelves/:id/books': ({ userBookId }) => ({ userBookIds: [userBookId] }),
  'PUT /privacy/shelves': ({ shelfId }) => ({ shelf: 'custom', id: shelfId, level: 'private' }),
  'POST /challenges': { kind: 'color', year: Number(year), today, config: {} },
  'PATCH /challenges/:id': { skipArticles: false, status: 'archived', today },
  'PUT /challenges/:id/slots/:key': ({ finishedId }) => ({ userBookId: finishedId, today }),
  'POST /achievements/seen': { keys: ['first_book'], shown: true },
  'POST /social/contacts': { hashes: ['a'.repeat(64)] },
  'POST /social/friends': ({ friendId }) => ({ userId: friendId }),
  'POST /me/blocks': ({ friendId }) => ({ userId: friendId }),
  'POST /social/recommendations': ({ workId, friendId }) => ({
    bookId: workId, to: [friendId], message: 'x', suggestBuddy: true,
  }),
  'POST /social/buddy-reads': ({ workId, friendId }) => ({
    bookId: workId, friendIds: [friendId], startsOn: today, chapterCount: 10, paceEnabled: true, lockChapters: true,
    chaptersPerWeek: 3, today,
  }),
  'PATCH /social/reads/:id': { paceEnabled: true, lockChapters: false, chaptersPerWeek: 3 },
  'POST /social/reads/:id/messages': { topic: 0, body: 'x' },
  'POST /social/reads/:id/seen': ({ messageId }) => ({ topic: 0, messageId }),
  'POST /social/clubs': ({ workId, friendId }) => ({
    name: 'x', bookId: workId, chapterCount: 10, chaptersPerWeek: 3, visibility: 'private', memberIds: [friendId],
    startsOn: today, today,
  }),
  'POST /social/clubs/:id/invite': ({ friendId }) => ({ userIds: [friendId] }),
  'POST /social/clubs/:id/polls': ({ workId, otherWorkId }) => ({ bookIds: [workId, otherWorkId] }),
  'POST /social/polls/:id/vote': ({ optionId }) => ({ optionId }),
  'POST /social/clubs/:id/books': ({ otherWorkId }) => ({
    bookId: otherWorkId, chaptersPerWeek: 3, startsOn: today, today,
  }),
  'POST /discover/dismiss': ({ otherWorkId }) => ({ workId: otherWorkId, kind: 'less_like_this' }),
  'POST /discover/rate': ({ otherWorkId }) => ({ workId: otherWorkId, rating: 4 }),
  'POST /feedback': { kind: 'bug', text: 'x', includeDevice: false, device: null, screenshots: [] },
  'POST /books/manual': {
    title: 'x', author: 'x', pages: 100, year: 2020, isbn: '9780000000002', format: 'paper', status: 'tbr', cover: null,
    localDate: today,
  },
  'PUT /books/:id/cover-choice': { choice: 'plain' },
  'PUT /books/:id/cover-photo': { image },
  'POST /books/:id/cover-report': { reason: 'wrong_book', note: 'x', plain: true },
  'PUT /authors/:id/follow': { following: true, notify: true },
  'POST /imports': { source: 'goodreads', csv: 'Title,Author\nx,y' },
}

/**
 * Routes with ids that other readers may use, too, with the reason. All other routes must return `not_found` for
 * another reader's records.
 */
export const openToStrangers: Record<string, string> = {
  'GET /authors/:id': 'All readers share the authors.',
  'PUT /authors/:id/follow': 'All readers share the authors.',
  'GET /books/:id': 'All readers share the works.',
  'GET /books/:id/covers': 'All readers share the works.',
  'PUT /books/:id/cover-choice': 'This only changes the cover of the stranger’s copy.',
  'PUT /books/:id/cover-photo': 'This only changes the cover of the stranger’s copy.',
  'POST /books/:id/cover-report': 'All readers see the cover.',
  'POST /library': 'All readers share the works.',
  'POST /discover/dismiss': 'All readers share the works.',
  'POST /discover/rate': 'All readers share the works.',
  'GET /discover/why/:workId': 'All readers share the works.',
  'POST /social/friends': 'All readers may send friend requests.',
  'POST /me/blocks': 'All readers may block others.',
  'DELETE /me/sessions/:id': 'Only deletes the stranger’s own sessions, so nothing happens.',
  'DELETE /social/friends/:id': 'The two have no such connection, so nothing happens.',
  'DELETE /me/blocks/:userId': 'The two have no such connection, so nothing happens.',
  'POST /social/reads/:id/decline': 'The stranger isn’t a member, so nothing happens.',
  'POST /social/clubs/:id/leave': 'The stranger isn’t a member, so nothing happens.',
  'GET /social/together/:userId': 'Returns what two readers have read together, which can be nothing.',
}

/** Adds a record of each kind for one reader, and returns their ids. Add new kinds of records here. */
export async function addOwnedRecords(db: Db, owner: TestReader) {
  // The owner's book in progress and the club's read both use this work, so its id leads to
  // records that belong to the owner.
  const workId = await addWork(db, 'Hers alone')
  // This work isn't put on the owner's shelf here, so the bodies that add, rate or dismiss a work
  // can use it. In the club it is only an option of the poll.
  const otherWorkId = await addWork(db, 'Another')
  // Adds only the row, and no picture file is written here. It has to come before the update
  // below, which needs its id.
  const coverId = idOf(await db.insert(pictures).values({ file: 'cover.jpg', kind: 'cover' }).returning())
  await db.update(works).set({ coverId }).where(eq(works.id, workId))
  // The friend is only named in bodies, such as those for invitations and recommendations. No
  // session is added, so this reader can't send requests the way a `TestReader` does.
  const friendId = await addAccount(db, {
    email: 'friend@example.org', username: 'friend', displayName: 'Friend', passwordHash: '',
  })
  // Needed before any body is sent that treats `friendId` as a friend, for example as a member of
  // a buddy read.
  await befriend(db, owner, { id: friendId })
  // `addWork` returns only the id of the work, so the author's id is read back from the table that
  // links the two.
  const authorId = idOf(await db.select({ id: workAuthors.authorId }).from(workAuthors)
    .where(eq(workAuthors.workId, workId)))
  const userId = owner.id
  const shelfId = idOf(await db.insert(customShelves).values({ userId, name: 'Her shelf' }).returning())
  // Belongs to the body of `POST /auth/password-reset/confirm`, which sends the plain token.
  await db.insert(passwordResets).values({ userId, tokenHash: hashToken(resetToken) })
  await db.insert(shareLinks).values({ userId, token: linkToken })
  // The same day as `date` in `sampleParameters`, so `PATCH /stamps/:date` meets a day that has a
  // stamp.
  await db.insert(stamps).values({ userId, day: today })
  // The owner gets two books in different states. This one is being read, and the bodies for
  // reading sessions, shelves and the home page use it. `finishedId` below has a finish date and a
  // rating, and the bodies for stamps, the yearly top and challenge slots use that one.
  const userBookId = await addBook(db, owner, { workId, status: 'reading', progressPage: 4321, percent: 41.25 })
  // Links the shelf to the book, so it must follow both inserts. Without it the custom shelf would
  // be empty.
  await db.insert(shelfBooks).values({ shelfId, userBookId, place: 0 })
  const finishedId = await addBook(db, owner, { title: 'Her last', startedOn: today, finishedOn: today, rating: 0.5 })
  // Both books get a review, whatever their state. `as const` keeps the literal type of the
  // visibility, which would otherwise widen to `string` and no longer fit the column.
  await db.insert(reviews).values([userBookId, finishedId].map(id =>
    ({ userBookId: id, text: 'Her review', spoiler: false, visibility: 'everyone' as const })))
  // The session isn't created here. It comes from `addReader`, so the owner must have been made
  // there and still be signed in. Right after that there is one row, the session whose token the
  // owner's requests carry.
  const sessionId = idOf(await db.select().from(sessions).where(eq(sessions.userId, userId)))
  const importId = idOf(await db.insert(importJobs).values({ userId, source: 'goodreads' }).returning())
  const challengeId = idOf(await db.insert(challenges).values({ userId, kind: 'abc', year: Number(year) }).returning())
  // Comes after both works, since the club reads the first and its poll offers both. The ids of
  // the club, read, message, poll and option are spread into the result below.
  const clubRecordIds = await addClub(db, { owner, workId, otherWorkId })
  // The names of these keys matter, because the functions in `sampleBodies` pick their ids by
  // name. Tests also go through all values, so each id added here is tried in the paths of routes
  // with ids. `unknownId` is random and belongs to no record, which covers the case of a record
  // that doesn't exist.
  return {
    userId, workId, sessionId, authorId, userBookId, finishedId, importId, challengeId, shelfId, ...clubRecordIds,
    otherWorkId, friendId, unknownId: randomUUID(),
  }
}

/**
 * Derived from the result above, so a new id is available to the sample bodies without a second
 * list to maintain.
 */
export type OwnedRecordIds = Awaited<ReturnType<typeof addOwnedRecords>>
