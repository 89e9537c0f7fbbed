/*
 * Lets a reader block and unblock people and list those they have blocked. Blocking first undoes
 * what ties the two together, namely buddy reads, invitations and recommendations, then stores the
 * block and ends the friendship, all in one transaction. Unblocking removes the block and restores
 * none of these.
 */
import { and, eq, inArray, sql } from 'drizzle-orm'
import type { BlockedUser, Id } from '@contract/records'
import { queryJsonList, rows, type Db, type JsonText } from '../../db'
import { blocks, clubMembers, readMembers, recommendations, users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { lockLibraries } from '../../library/readings'
import { jsonObject } from '../../records/jsonObject'
import { avatarUrl } from '../../records/personRecord'
import { leaveSharedRead } from '../reads/joining'
import { notifyReaders } from '../updates'
import { endFriendship } from './friends'

export function loadBlockedReaders(db: Db, reader: Id): Promise<JsonText<BlockedUser[]>> {
  // People whose accounts await erasure are left out of the list, although their block rows
  // remain.
  return queryJsonList<BlockedUser>(db, sql`
    select ${jsonObject<BlockedUser>({
      userId: users.id, displayName: users.displayName, username: users.username, avatarUrl,
    })} as record
    from blocks join users on users.id = blocks.blocked_id
    where blocks.user_id = ${reader} and users.erasure_at is null
    order by blocks.created_at desc, users.id`)
}

/** Hides two people from each other, and ends their friendship and the buddy reads that only they share. */
export function blockReader(db: Db, reader: Id, person: Id): Promise<void> {
  if (person === reader) throw new ApiError('cannot_block_self', 'userId')
  return db.transaction(async tx => {
    const [existingPerson] = await tx.select({ id: users.id }).from(users)
      .where(and(eq(users.id, person), sql`users.erasure_at is null`))
    requireFound(existingPerson)
    // Runs before the block is stored, and the reader is the one who leaves. Reads with a third
    // participant go on.
    for (const { id } of await loadBuddyReadsOfTwo(tx, reader, person)) await leaveSharedRead(tx, reader, id)
    // To avoid a deadlock, lock invitations before libraries, as accepting an invitation does.
    await deleteInvitationsAndRecommendations(tx, reader, person)
    await lockLibraries(tx, [reader, person])
    const [newBlock] = await tx.insert(blocks).values({ userId: reader, blockedId: person })
      .onConflictDoNothing().returning()
    const wasAlreadyBlocked = !newBlock
    // Returning commits the transaction, so the reads left and invitations deleted above stay that
    // way even when the block already existed.
    if (wasAlreadyBlocked) return
    await endFriendship(tx, reader, person)
    await notifyReaders(tx, [reader, person])
  })
}

function loadBuddyReadsOfTwo(tx: Db, reader: Id, person: Id): Promise<{ id: Id }[]> {
  // People who left are dropped before counting, so a read matches when exactly these two remain,
  // whether joined or invited. A third person who is still invited makes the count 3 and spares
  // the read.
  return rows(tx, sql`
    select id from group_reads join read_members on read_id = id and status <> 'left'
    where kind = 'buddy' and ended_at is null
    group by id
    having count(*) = 2 and bool_or(user_id = ${reader}) and bool_or(user_id = ${person})`)
}

async function deleteInvitationsAndRecommendations(tx: Db, a: Id, b: Id) {
  const bothIds = [a, b]
  for (const table of [readMembers, clubMembers]) {
    // Testing both columns against both ids covers invitations in either direction with one
    // delete. Joined rows aren't touched, so the two stay in the clubs that they share.
    await tx.delete(table)
      .where(and(eq(table.status, 'invited'), inArray(table.userId, bothIds), inArray(table.invitedBy, bothIds)))
  }
  await tx.delete(recommendations)
    .where(and(inArray(recommendations.fromId, bothIds), inArray(recommendations.toId, bothIds)))
}

export async function unblockReader(db: Db, reader: Id, person: Id) {
  await db.transaction(async tx => {
    // Removes the reader's own block alone. If the other person has blocked the reader too, that
    // block remains.
    const removed = await tx.delete(blocks)
      .where(and(eq(blocks.userId, reader), eq(blocks.blockedId, person))).returning()
    if (removed.length) await notifyReaders(tx, [reader, person])
  })
}
