import { and, eq, ne, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { rows, type Db } from '../db'
import { clubMembers, friendships, readMembers } from '../db/schema'
import { publishEvent } from '../live'

/** Makes open pages of these readers refetch social data, such as requests and invitations. */
export const notifyReaders = (tx: Db, to: Id[]) => publishEvent(tx, { kind: 'update', to })

/** Makes friends' open pages refetch after the reader changes what friends may see. */
export async function notifyFriends(tx: Db, reader: Id) {
  const friends = await tx.select({ id: friendships.friendId }).from(friendships).where(eq(friendships.userId, reader))
  await notifyReaders(tx, friends.map(({ id }) => id))
}

export async function loadSharedReadMemberIds(tx: Db, readId: Id): Promise<Id[]> {
  const members = await tx.select({ id: readMembers.userId }).from(readMembers)
    .where(and(eq(readMembers.readId, readId), ne(readMembers.status, 'left')))
  return members.map(({ id }) => id)
}

/** Makes open pages of all members refetch the shared read, including those of the reader who changed it. */
export async function notifySharedRead(tx: Db, readId: Id, formerMemberIds: Id[] = []) {
  const memberIds = await loadSharedReadMemberIds(tx, readId)
  await publishEvent(tx, { kind: 'update', to: [...memberIds, ...formerMemberIds], groupReadId: readId })
}

export async function notifyClub(tx: Db, clubId: Id, formerMemberIds: Id[] = []) {
  const members = await tx.select({ id: clubMembers.userId }).from(clubMembers).where(eq(clubMembers.clubId, clubId))
  await notifyReaders(tx, [...members.map(({ id }) => id), ...formerMemberIds])
}

/** Notifies friends and fellow members of a reader whose name, avatar or account status has changed. */
export async function notifyConnectedReaders(tx: Db, userId: Id) {
  const friends = sql`select friend_id as id from friendships where user_id = ${userId}`
  const membersOfSameReads = sql`
    select user_id from read_members where status <> 'left' and read_id in (
      select read_id from read_members where user_id = ${userId} and status <> 'left')`
  const membersOfSameClubs = sql`
    select user_id from club_members where club_id in (select club_id from club_members where user_id = ${userId})`
  const connectedReaders = await rows<{ id: Id }>(tx, sql`
    ${friends} union ${membersOfSameReads} union ${membersOfSameClubs}`)
  await notifyReaders(tx, connectedReaders.map(({ id }) => id).filter(id => id !== userId))
}
