import { randomUUID } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { addAccount } from '../account/signIn'
import type { Db } from '../db'
import { challenges, customShelves, importJobs, sessions } from '../db/schema'
import { utcDay } from '../http/days'
import { addBook, addWork } from './books'
import { addClub } from './club'
import { befriend, type TestReader } from './people'

const today = utcDay()

/**
 * A good body for every call that takes one; a function when it names records. The trust test sends each of them as a
 * stranger, and with every field broken in turn. A new call needs a line here.
 */
export const samples: Record<string, object | ((own: OwnRecords) => object)> = {
  'POST /auth/register': { email: 'new@example.org', username: 'new', displayName: 'New', password: 'long enough' },
  'POST /auth/login': { login: 'new', password: 'long enough' },
  'POST /auth/password-reset': { email: 'new@example.org' },
  'POST /auth/password-reset/confirm': { token: 'x', password: 'long enough' },
  'PATCH /me': { displayName: 'New', username: 'new', bio: 'x', instagram: 'x', goodreads: 'x' },
  'PATCH /me/settings': {
    locale: 'nl', theme: 'dark', favouriteGenres: ['crime'], reminderTime: '08:00', dailyGoalMinutes: 30,
    homeBlocks: [{ key: 'goals', visible: true }],
  },
  'PUT /me/time-zone': { timeZone: 'Europe/Amsterdam' },
  'PUT /me/avatar': { image: 'AAAA' },
  'POST /me/email': { email: 'new@example.org', password: 'x' },
  'POST /me/password': { currentPassword: 'x', newPassword: 'long enough' },
  'POST /me/delete': { password: 'x' },
  'PATCH /me/notifications': { reminderTime: '08:00', quietFrom: '22:00', streakRisk: true },
  'PATCH /me/privacy': { shelvesVisibility: 'friends', discoverableByContacts: true },
  'PATCH /me/warning-prefs': { display: 'tap', avoidTopics: ['war'], warnOnAdd: true, markInSearch: true },
  'POST /library': ({ workId }) => ({
    bookId: workId, status: 'read', localDate: today, scanned: true, format: 'audio', startedOn: today, finishedOn: today,
  }),
  'PATCH /library/:id': {
    localDate: today, status: 'read', startedOn: today, finishedOn: today, format: 'ebook', pageCount: 300, rating: 4.5,
    coverColor: '#AABBCC',
  },
  'PUT /library/:id/private': { private: true },
  'POST /library/:id/progress': { page: 20, minutes: 10, percent: 5, localDate: today },
  'PUT /library/:id/review': {
    rating: 4, text: 'x', spoiler: false, moods: ['sad'], pace: 'slow', drivenBy: 'both', visibility: 'friends',
    warnings: [{ topic: 'war', strength: 'light' }],
  },
  'POST /sessions': ({ userBookId }) => ({
    id: randomUUID(), userBookId, startedAt: `${today}T00:00:00.000Z`, durationS: 60, startPage: 0, endPage: 5,
    localDate: today,
  }),
  'PUT /home/books': ({ userBookId }) => ({ chosen: [userBookId] }),
  'PUT /goals/plan': { year: 2025, booksPerYear: 12, dailyMinutes: 20, pagesPerWeek: 100, today },
  'PUT /me/goals': { year: 2025, booksPerYear: 12, dailyMinutes: 20 },
  'PATCH /streak': { kind: 'weekly', threshold: 'page', freezes: false, today },
  'PATCH /stamps/:date': ({ userBookId }) => ({ userBookId }),
  'PUT /top5/:year': ({ userBookId }) => ({ userBookIds: [userBookId] }),
  'PATCH /shelf/settings': { sort: 'alpha', caseOrder: 'oldest', display: 'covers', showStats: false, skin: 'cozy' },
  'PUT /shelf/place': ({ userBookId }) => ({ tab: 'reading', userBookId, slot: 2, layout: [null, userBookId] }),
  'POST /shelves': ({ userBookId }) => ({ name: 'x', userBookIds: [userBookId] }),
  'PUT /shelves/:id/books': ({ userBookId }) => ({ userBookIds: [userBookId] }),
  'PUT /privacy/shelves': ({ shelfId }) => ({ shelf: 'custom', id: shelfId, level: 'private' }),
  'POST /challenges': { kind: 'abc', year: Number(today.slice(0, 4)), today, config: {} },
  'PATCH /challenges/:id': { skipArticles: false, status: 'archived', today },
  'PUT /challenges/:id/slots/:key': ({ userBookId }) => ({ userBookId, today }),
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
  'PUT /books/:id/cover-photo': { image: 'AAAA' },
  'POST /books/:id/cover-report': { reason: 'wrong_book', note: 'x', plain: true },
  'PUT /authors/:id/follow': { following: true, notify: true },
  'POST /imports': { source: 'goodreads', csv: 'Title,Author\nx,y' },
}

/**
 * Calls that answer a stranger although an id stands in their path, each with its reason. For all others a record of
 * somebody else is `not_found`.
 */
export const openToStrangers: Record<string, string> = {
  'GET /books/:id': 'Works belong to everybody.',
  'GET /books/:id/covers': 'Works belong to everybody.',
  'PUT /books/:id/cover-choice': 'The choice is the stranger’s own.',
  'PUT /books/:id/cover-photo': 'The photo is the stranger’s own.',
  'GET /discover/why/:workId': 'Works belong to everybody.',
  'DELETE /social/friends/:id': 'Nothing is between the two, so nothing ends.',
  'DELETE /me/blocks/:userId': 'Nothing is between the two, so nothing ends.',
  'POST /social/reads/:id/decline': 'Whoever is not in has left already.',
  'POST /social/clubs/:id/leave': 'Whoever is not in has left already.',
  'GET /social/together/:userId': 'Any two readers can have read something together, or nothing.',
}

/** Ids of records that belong to one reader alone. A new kind of record gets a line here. */
export async function ownRecords(db: Db, owner: TestReader) {
  const workId = await addWork(db, 'Hers alone')
  const otherWorkId = await addWork(db, 'Another')
  const friendId = await addAccount(db, {
    email: 'friend@example.org', username: 'friend', displayName: 'Friend', passwordHash: '',
  })
  await befriend(db, owner, { id: friendId })
  const [session] = await db.select({ id: sessions.id }).from(sessions).where(eq(sessions.userId, owner.id))
  const [importJob] = await db.insert(importJobs).values({ userId: owner.id, source: 'goodreads' })
    .returning({ id: importJobs.id })
  const [shelf] = await db.insert(customShelves).values({ userId: owner.id, name: 'Hers' })
    .returning({ id: customShelves.id })
  const [challenge] = await db.insert(challenges).values({ userId: owner.id, kind: 'abc', year: 2025 })
    .returning({ id: challenges.id })
  return {
    userId: owner.id,
    workId,
    sessionId: session?.id ?? '',
    userBookId: await addBook(db, owner, { workId, status: 'reading' }),
    importId: importJob?.id ?? '',
    challengeId: challenge?.id ?? '',
    shelfId: shelf?.id ?? '',
    ...await addClub(db, { owner, workId, otherWorkId }),
    otherWorkId,
    friendId,
    unknownId: randomUUID(),
  }
}

export type OwnRecords = Awaited<ReturnType<typeof ownRecords>>
