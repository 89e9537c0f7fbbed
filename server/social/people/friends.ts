/*
 * Keeps the friendships and friend requests between readers, and supplies the SQL fragments that
 * describe a relation or a current book in other queries. A request is one row with a direction,
 * while a friendship is two rows, one for each side. The functions that request, accept and remove
 * open a transaction, call `lockLibraries` for both people, then read or change the state, and
 * notify both if something changed. `endFriendship` and `makeFriends` open no transaction
 * themselves, so their callers have to pass one in.
 */
import { and, eq, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Relation } from '@contract/keys'
import type { Book, Friend, Id } from '@contract/records'
import { firstRow, queryJsonList, sqlArray, type Db, type JsonText } from '../../db'
import { friendRequests, friendships, users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { lockLibraries } from '../../library/readings'
import { bookRecord, viewerJoins } from '../../records/bookRecords'
import { jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { isFriend, seesPerson, seesBook } from '../../visibility'
import { notifyReaders } from '../updates'

/**
 * Since `person` may be a column, a query can work out the relation for each of its rows. The
 * first matching case wins, so a friendship outranks a leftover request.
 */
export function relationTo(reader: Id, person: SQLWrapper): SQL<Relation> {
  return sql`case
    when ${person} = ${reader} then 'self'
    when ${isFriend(reader, person)} then 'friend'
    when ${person} in (select to_id from friend_requests where from_id = ${reader}) then 'requestSent'
    when ${person} in (select from_id from friend_requests where to_id = ${reader}) then 'requestReceived'
    else 'none' end`
}

/** Sort order for a query with `user_books`. Adding a book counts as activity, too. */
export const latestActivityFirst = sql`greatest(user_books.last_read_at, user_books.created_at) desc, user_books.id`

/** The book that a person is reading. If there are several, it's the one they read last. Hidden books are left out. */
export function currentBook(reader: Id, person: SQLWrapper): SQL<Book> {
  // As a scalar subquery this yields null if the person has no visible book in progress, so the
  // surrounding row is kept.
  return sql`(
    select ${bookRecord} from user_books join works on works.id = user_books.work_id ${viewerJoins(reader)}
    where user_books.user_id = ${person} and user_books.status = 'reading' and ${seesBook(reader)}
    order by ${latestActivityFirst} limit 1)`
}

export function loadFriends(db: Db, reader: Id): Promise<JsonText<Friend[]>> {
  return queryJsonList<Friend>(db, sql`
    select ${jsonObject<Friend>({ person: personRecord, reading: currentBook(reader, users.id) })} as record
    from users where ${isFriend(reader, users.id)} and ${seesPerson(reader, users.id)}
    order by lower(users.display_name), users.id`)
}

/** Throws `not_friends` unless all of these people are friends of the reader. */
export async function requireFriends(db: Db, reader: Id, ids: readonly Id[]) {
  // Each user matches `any` at most once, however often their id is listed, which is why the count
  // is compared with the number of distinct ids. Two friends given as [x, x, y] count 2 against a
  // set of 2 and pass. An unknown id, a stranger or someone the reader can't see lowers the count
  // and fails the whole list. An empty list passes with 0.
  const friends = await firstRow<{ count: number }>(db, sql`
    select count(*)::int as count from users
    where users.id = any(${sqlArray(ids, 'uuid')}) and ${isFriend(reader, users.id)} and ${seesPerson(reader, users.id)}`)
  if (friends?.count !== new Set(ids).size) throw new ApiError('not_friends')
}

const requestFrom = (fromId: Id, toId: Id) => and(eq(friendRequests.fromId, fromId), eq(friendRequests.toId, toId))
/**
 * Covers both directions, since either person may have sent the request.
 */
const requestsBetween = (a: Id, b: Id) => or(requestFrom(a, b), requestFrom(b, a))

export function requestFriend(db: Db, reader: Id, person: Id): Promise<{ relation: Relation }> {
  // The function isn't async, so this error is thrown directly and not as a rejected promise.
  if (person === reader) throw new ApiError('self_friend', 'userId')
  return db.transaction(async tx => {
    await lockLibraries(tx, [reader, person])
    // Read after `lockLibraries`, because a relation read earlier could be out of date by the time
    // the request is inserted.
    const relation = await requireRelation(tx, reader, person)
    if (relation === 'friend') return { relation }
    // The other person has already asked, so asking back counts as accepting.
    if (relation === 'requestReceived') {
      await makeFriends(tx, reader, person)
      return { relation: 'friend' }
    }
    // If a request was already sent, nothing is inserted and nobody is notified again, but the
    // answer is the same.
    if (relation === 'none') {
      await tx.insert(friendRequests).values({ fromId: reader, toId: person })
      await notifyReaders(tx, [reader, person])
    }
    return { relation: 'requestSent' }
  })
}

/**
 * A person whom the reader can't see yields no row, so they get the same error as one who doesn't
 * exist.
 */
async function requireRelation(tx: Db, reader: Id, person: Id): Promise<Relation> {
  const { relation } = requireFound(await firstRow<{ relation: Relation }>(tx, sql`
    select ${relationTo(reader, users.id)} as relation from users
    where users.id = ${person} and ${seesPerson(reader, users.id)}`))
  return relation
}

async function makeFriends(tx: Db, a: Id, b: Id) {
  // Requests in both directions go, or one would outlive the friendship and show up again as
  // pending once it ends.
  await tx.delete(friendRequests).where(requestsBetween(a, b))
  await tx.insert(friendships).values([{ userId: a, friendId: b }, { userId: b, friendId: a }]).onConflictDoNothing()
  await notifyReaders(tx, [a, b])
}

/** Only the person who received the request can accept it. */
export function acceptFriend(db: Db, reader: Id, person: Id): Promise<void> {
  return db.transaction(async tx => {
    await lockLibraries(tx, [reader, person])
    const relation = await requireRelation(tx, reader, person)
    // Accepting twice is harmless: the second call finds a friendship and returns without
    // notifying anyone.
    if (relation === 'friend') return
    if (relation !== 'requestReceived') throw new ApiError('not_found')
    await makeFriends(tx, reader, person)
  })
}

/** Ends a friendship, or declines or withdraws a request. Shared reads continue. */
export function removeFriend(db: Db, reader: Id, person: Id): Promise<void> {
  return db.transaction(async tx => {
    await lockLibraries(tx, [reader, person])
    if (await endFriendship(tx, reader, person)) await notifyReaders(tx, [reader, person])
  })
}

/** Deletes the friendship and requests between two people, and returns whether there were any. */
export async function endFriendship(tx: Db, a: Id, b: Id): Promise<boolean> {
  const removedRequests = await tx.delete(friendRequests)
    .where(requestsBetween(a, b)).returning({ id: friendRequests.fromId })
  const removedFriendships = await tx.delete(friendships).where(or(
    and(eq(friendships.userId, a), eq(friendships.friendId, b)),
    and(eq(friendships.userId, b), eq(friendships.friendId, a)),
  )).returning({ id: friendships.userId })
  // Ending a friendship normally removes two rows and withdrawing a request one. With 0 the caller
  // can skip the notification.
  return removedRequests.length + removedFriendships.length > 0
}
