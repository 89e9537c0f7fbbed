import { and, eq, isNull, sql } from 'drizzle-orm'
import type { Id, Recommendation } from '@contract/records'
import type { RecommendationInput } from '@contract/requests/social'
import { requireWork } from '../../books/works'
import { now } from '../../clock'
import type { Db } from '../../db'
import { recommendations, users } from '../../db/schema'
import { requireFound } from '../../http/errors'
import { bookRecordById } from '../../records/bookRecords'
import { jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { seesPerson } from '../../visibility'
import { notifyReaders } from '../updates'
import { requireFriends } from './friends'

/**
 * Whether the receiver of a recommendation has joined a shared read of the book of which the sender is a member, and
 * one of them has joined since the recommendation. People who have left only count if they had finished the book.
 */
const isReadTogether = sql`exists (
  select from group_reads
    join read_members receiver on receiver.read_id = group_reads.id and receiver.user_id = recommendations.to_id
    join read_members sender on sender.read_id = group_reads.id and sender.user_id = recommendations.from_id
  where group_reads.work_id = recommendations.work_id
    and greatest(receiver.joined_at, sender.joined_at) > recommendations.created_at
    and (receiver.status = 'joined' or receiver.finished_on is not null)
    and (sender.status <> 'left' or sender.finished_on is not null))`

/** Recommendations that the reader has neither dismissed nor followed, as a JSON list with the newest first. */
export const openRecommendations = (reader: Id) => sql<Recommendation[]>`(
  select coalesce(json_agg(${jsonObject<Recommendation>({
    id: recommendations.id,
    from: personRecord,
    book: bookRecordById(recommendations.workId, reader),
    message: recommendations.message,
    suggestBuddy: recommendations.suggestBuddy,
  })} order by recommendations.created_at desc, recommendations.id), '[]')
  from recommendations join users on users.id = recommendations.from_id
  where recommendations.to_id = ${reader} and recommendations.dismissed_at is null and ${seesPerson(reader, users.id)}
    and not ${isReadTogether})`

/** Recommends a book to friends, replacing open recommendations of it. If one isn't a friend, nobody gets it. */
export function recommend(db: Db, reader: Id, input: RecommendationInput): Promise<void> {
  const { bookId: workId, to, message, suggestBuddy } = input
  return db.transaction(async tx => {
    await requireWork(tx, workId)
    await requireFriends(tx, reader, to)
    const content = { message, suggestBuddy, createdAt: now() }
    await tx.insert(recommendations).values(to.map(toId => ({ fromId: reader, toId, workId, ...content })))
      .onConflictDoUpdate({
        target: [recommendations.fromId, recommendations.toId, recommendations.workId],
        targetWhere: isNull(recommendations.dismissedAt),
        set: content,
      })
    await notifyReaders(tx, to)
  })
}

/** Only the receiver can dismiss a recommendation. */
export async function dismissRecommendation(db: Db, reader: Id, id: Id) {
  const dismissed = await db.update(recommendations)
    .set({ dismissedAt: sql`coalesce(recommendations.dismissed_at, ${now().toISOString()})` })
    .where(and(eq(recommendations.id, id), eq(recommendations.toId, reader))).returning({ id: recommendations.id })
  requireFound(dismissed[0])
}
