/*
 * Creates clubs, changes who belongs to them and moves them from one book to the next. A person's
 * place in a club is a `club_members` row with status `invited` or `joined`, and the current book
 * is the club's `group_reads` row without an `ended_at`, so most changes here touch both. Each
 * request runs in one transaction, and a thrown error undoes everything before it. Joining,
 * leaving, inviting and starting a book lock the club's row first, so that they take turns on the
 * same club. Clients are notified last, once the rows are in their final state.
 */
import { and, eq, inArray, isNull, sql } from 'drizzle-orm'
import { defaultChapterCount } from '@contract/chapters'
import type { Created } from '@contract/errors'
import type { Id } from '@contract/records'
import type { ClubInput, NextBookInput } from '@contract/requests/social'
import { awardBadges } from '../../badges/award'
import { now } from '../../clock'
import type { Db } from '../../db'
import { clubMembers, clubs, groupReads, polls, pollVotes, works } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { requireFriends } from '../people/friends'
import { insertSharedRead } from '../reads/buddyReads'
import { invitationRows, inviteToSharedRead, acceptClubInvitation, joinSharedRead, leaveSharedRead } from '../reads/joining'
import { notifyClub } from '../updates'
import { transferOrCloseClub } from './ownership'

/** Club books always have a weekly pace, and conversations that open week by week. */
const fixedClubSettings = { kind: 'club', paceEnabled: true, lockChapters: true } as const

/**
 * What remains in `plan` after the named fields are taken out is the reading plan, which goes to
 * the shared read unchanged.
 */
export function createClub(db: Db, reader: Id, input: ClubInput): Promise<Created> {
  const { id: idFromClient, name, visibility, memberIds, bookId, today, ...plan } = input
  return db.transaction(async tx => {
    const createdAt = now()
    // A repeated request with the same id conflicts here and inserts nothing, which marks it as a
    // retry. The membership check then answers `not_found` if the id belongs to a club that the
    // reader hasn't joined.
    const [club] = await tx.insert(clubs).values({ id: idFromClient, name, visibility, createdAt })
      .onConflictDoNothing().returning({ id: clubs.id })
    const isRetry = !club
    if (isRetry) {
      const { clubId } = await requireClubMember(tx, reader, idFromClient ?? '')
      return { id: clubId }
    }
    // Checked for new clubs alone, so a retry still succeeds after one of the friendships has
    // ended. If it throws, the club inserted above is rolled back.
    await requireFriends(tx, reader, memberIds)
    const clubId = club.id
    await tx.insert(clubMembers).values([
      { clubId, userId: reader, status: 'joined', role: 'owner', joinedAt: createdAt },
      ...invitationRows(memberIds, reader).map(invitation => ({ clubId, ...invitation })),
    ])
    // The read must exist before the owner can join it and the friends can be invited to it.
    // Friends thus hold two invitations, one to the club and one to its first book.
    const sharedRead = await insertSharedRead(tx, { ...fixedClubSettings, ...plan, clubId, workId: bookId }, today)
    await joinSharedRead(tx, reader, sharedRead, today, 'owner')
    await inviteToSharedRead(tx, sharedRead.id, memberIds, reader)
    await awardBadges(tx, reader, { today })
    await notifyClub(tx, clubId)
    return { id: clubId }
  })
}

/** Locks a club until the transaction ends. Closed clubs count as not found. */
export async function lockClub(tx: Db, clubId: Id) {
  // Reading the row with the lock means that `visibility` and `closedAt` can't change under the
  // caller. It must run inside a transaction, or the lock would end with this statement.
  const [club] = await tx.select().from(clubs).where(and(eq(clubs.id, clubId), isNull(clubs.closedAt))).for('update')
  return requireFound(club)
}

/** Returns the reader's membership, or throws `not_found` if they haven't joined the club. */
export async function requireClubMember(db: Db, reader: Id, clubId: Id) {
  const [member] = await db.select().from(clubMembers)
    .where(and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, reader), eq(clubMembers.status, 'joined')))
  return requireFound(member)
}

/**
 * Membership is checked first, so outsiders and invited readers get `not_found`, and `not_owner`
 * goes to joined members.
 */
export async function requireOwner(db: Db, reader: Id, clubId: Id) {
  const { role } = await requireClubMember(db, reader, clubId)
  if (role !== 'owner') throw new ApiError('not_owner')
}

/**
 * Taking the first row is enough, since `startNextBook` ends the current read before it inserts
 * another. The result is undefined when every read has ended, as it is after a club closes.
 */
async function findCurrentRead(tx: Db, clubId: Id) {
  const [currentRead] = await tx.select().from(groupReads)
    .where(and(eq(groupReads.clubId, clubId), isNull(groupReads.endedAt)))
  return currentRead
}

/** Joins the club, but not its current book: readers choose that separately. */
export function joinClub(db: Db, reader: Id, clubId: Id): Promise<void> {
  return db.transaction(async tx => {
    const { visibility } = await lockClub(tx, clubId)
    // An accepted invitation ends the call before the visibility check, which is how a reader gets
    // into a private club.
    if (await acceptClubInvitation(tx, reader, clubId)) return
    // The same error as for a closed club, so the answer doesn't reveal that a private club
    // exists.
    if (visibility === 'private') throw new ApiError('not_found')
    await tx.insert(clubMembers).values({ clubId, userId: reader, status: 'joined', joinedAt: now() })
    await notifyClub(tx, clubId)
  })
}

/** Leaves the club and its current book, or declines the invitation to both. */
export function leaveClub(db: Db, reader: Id, clubId: Id): Promise<void> {
  // The row is locked directly and not with `lockClub`, which would throw for a closed club and
  // keep its members from leaving.
  return db.transaction(async tx => {
    // Without the lock, the club's ownership could pass to a member who is leaving at the same time.
    await tx.select({ id: clubs.id }).from(clubs).where(eq(clubs.id, clubId)).for('update')
    const currentRead = await findCurrentRead(tx, clubId)
    if (currentRead) await leaveSharedRead(tx, reader, currentRead.id)
    const [formerMember] = await tx.delete(clubMembers)
      .where(and(eq(clubMembers.clubId, clubId), eq(clubMembers.userId, reader))).returning()
    // Without a membership row there are no votes to remove, no role to pass on and nobody to
    // notify.
    if (!formerMember) return
    // Votes in closed polls stay, so results that were already settled don't change.
    await tx.delete(pollVotes)
      .where(and(eq(pollVotes.userId, reader), inArray(pollVotes.pollId, openPolls(tx, clubId))))
    // The reader's row is already deleted here, so the demotion in `transferOrCloseClub` matches
    // no row and the search can't choose the reader as successor.
    if (formerMember.role === 'owner') await transferOrCloseClub(tx, clubId, reader)
    // The reader is named separately because no membership row ties them to the club any more.
    await notifyClub(tx, clubId, [reader])
  })
}

/**
 * Returns the query without awaiting it, so `leaveClub` can embed it as a subquery of its delete.
 */
const openPolls = (tx: Db, clubId: Id) => tx.select({ id: polls.id }).from(polls)
  .where(and(eq(polls.clubId, clubId), isNull(polls.closedAt)))

/** Members may invite their own friends. Existing members and invited readers are skipped. */
export function inviteToClub(db: Db, reader: Id, clubId: Id, people: Id[]): Promise<void> {
  return db.transaction(async tx => {
    await lockClub(tx, clubId)
    await requireClubMember(tx, reader, clubId)
    await requireFriends(tx, reader, people)
    const invitations = invitationRows(people, reader).map(invitation => ({ clubId, ...invitation }))
    // Conflicting rows are left out of the result. If A, B and C are invited and B is already a
    // member, `newlyInvited` holds A and C, and only those two are invited to the current book.
    const newlyInvited = await tx.insert(clubMembers).values(invitations)
      .onConflictDoNothing().returning({ id: clubMembers.userId })
    const currentRead = await findCurrentRead(tx, clubId)
    if (currentRead) await inviteToSharedRead(tx, currentRead.id, newlyInvited.map(({ id }) => id), reader)
    if (newlyInvited.length) await notifyClub(tx, clubId)
  })
}

/** Ends the current book and its poll, and starts the next book. The owner joins it, and all others are invited. */
export function startNextBook(db: Db, reader: Id, clubId: Id, input: NextBookInput): Promise<void> {
  const { bookId, chaptersPerWeek, startsOn, today } = input
  return db.transaction(async tx => {
    await lockClub(tx, clubId)
    await requireOwner(tx, reader, clubId)
    const currentRead = await findCurrentRead(tx, clubId)
    // A repeated request finds its own book already current and changes nothing. The same book
    // with another start day counts as a new round.
    const isRetry = currentRead?.workId === bookId && currentRead.startsOn === startsOn
    if (isRetry) return
    // Ending the old read before inserting the next keeps one open read per club, which
    // `findCurrentRead` relies on.
    if (currentRead) await tx.update(groupReads).set({ endedAt: now() }).where(eq(groupReads.id, currentRead.id))
    await closeOpenPoll(tx, clubId)

    // Throws if the work doesn't exist, which also undoes the ending of the current book and poll.
    const chapterCount = await estimateChapterCount(tx, bookId)
    const plan = { ...fixedClubSettings, clubId, workId: bookId, chapterCount, chaptersPerWeek, startsOn }
    const nextRead = await insertSharedRead(tx, plan, today)
    await joinSharedRead(tx, reader, nextRead, today, 'owner')
    // Status isn't checked, so people who haven't yet answered their club invitation are invited
    // to the new book too. Postgres sorts nulls last, so rows without a `joined_at` follow those
    // with one.
    const otherMembers = await tx.select({ id: clubMembers.userId }).from(clubMembers)
      .where(sql`club_members.club_id = ${clubId} and club_members.user_id <> ${reader}`)
      .orderBy(clubMembers.joinedAt, clubMembers.invitedAt)
    await inviteToSharedRead(tx, nextRead.id, otherMembers.map(({ id }) => id), reader)
    await notifyClub(tx, clubId)
  })
}

async function estimateChapterCount(tx: Db, workId: Id): Promise<number> {
  const [work] = await tx.select({ pages: works.pages }).from(works).where(eq(works.id, workId))
  return defaultChapterCount(requireFound(work).pages)
}

/**
 * Changes nothing when no poll is open. `startNextBook` and `startPoll` call it while holding the
 * club's lock, so no other poll can be started in between.
 */
export async function closeOpenPoll(tx: Db, clubId: Id) {
  await tx.update(polls).set({ closedAt: now() }).where(and(eq(polls.clubId, clubId), isNull(polls.closedAt)))
}
