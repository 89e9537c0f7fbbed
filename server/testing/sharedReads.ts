/*
 * Stores buddy reads and clubs directly in the tables, so tests need no invitations or requests to
 * join. Both kinds are rows of `groupReads` with the same schedule; a club's read also points to
 * its club. Parents are inserted first, as each child row needs their ids.
 */
import type { Db } from '../db'
import { clubMembers, clubs, groupReads, messages, pollOptions, polls, readMembers } from '../db/schema'
import { idOf } from './addBook'

/**
 * Ten chapters at five a week make two weeks, counted from a fixed day rather than from the day of
 * the test.
 */
const schedule = { chapterCount: 10, chaptersPerWeek: 5, paceEnabled: true, lockChapters: true, startsOn: '2025-03-03' }

interface NewBuddyRead {
  workId: string
  /** The readers who have joined. */
  readers?: { id: string }[]
  joinedAt?: string
}

/** Adds a buddy read and returns its id. */
export async function addBuddyRead(db: Db, { workId, readers = [], joinedAt = '2025-03-03T12:00:00Z' }: NewBuddyRead) {
  const readId = idOf(await db.insert(groupReads).values({ kind: 'buddy', workId, ...schedule }).returning())
  const membership = { readId, status: 'joined', joinedAt: new Date(joinedAt) } as const
  // Drizzle throws on an insert without values, so a read without readers skips it.
  if (readers.length) await db.insert(readMembers).values(readers.map(({ id }) => ({ ...membership, userId: id })))
  return readId
}

interface NewClub {
  owner: { id: string }
  workId: string
  otherWorkId: string
}

/** Adds a private club with one member, a book, a message and a poll, and returns their ids. */
export async function addClub(db: Db, { owner, workId, otherWorkId }: NewClub) {
  // Shared by the club and its read, so the owner has the same role and join time in both.
  const member = { userId: owner.id, status: 'joined', role: 'owner', joinedAt: new Date() } as const
  const clubId = idOf(await db.insert(clubs).values({ name: 'Her club', visibility: 'private' }).returning())
  await db.insert(clubMembers).values({ clubId, ...member })
  const readId = idOf(await db.insert(groupReads).values({ kind: 'club', clubId, workId, ...schedule }).returning())
  await db.insert(readMembers).values({ readId, ...member })
  const message = { readId, topic: 0, authorId: owner.id, body: 'Her message' }
  const pollId = idOf(await db.insert(polls).values({ clubId }).returning())
  // The position in the array becomes the place: `workId` gets 0 and `otherWorkId` gets 1.
  const options = [workId, otherWorkId].map((workId, place) => ({ pollId, workId, place }))
  return {
    clubId,
    readId,
    messageId: idOf(await db.insert(messages).values(message).returning()),
    pollId,
    optionId: idOf(await db.insert(pollOptions).values(options).returning()),
  }
}
