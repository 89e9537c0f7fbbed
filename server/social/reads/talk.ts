import { sql } from 'drizzle-orm'
import type { ChatMessage, Id, TalkTopic } from '@contract/records'
import type { MessageInput, MessagesQuery } from '@contract/requests/social'
import { firstRow, queryJsonList, sqlArray, rows, type Db, type JsonText } from '../../db'
import { messages, users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { publishEvent } from '../../live'
import { messageFor, messageRecord } from '../../live/messages'
import { jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { seesPerson } from '../../visibility'
import { lockSharedRead } from './joining'
import { topicsOf } from './schedule'
import { findMember, loadSharedReads, type Member, type SharedRead } from './sharedReads'

type Talk = Pick<TalkTopic, 'topic' | 'count' | 'unread' | 'last'>

/** For a query with messages as `said`: others wrote it, and the reader hasn't been there since. */
const isUnread = (reader: Id) => sql`(said.author_id <> ${reader} and said.number > coalesce((
  select seen_number from message_marks seen
  where seen.user_id = ${reader} and seen.read_id = said.read_id and seen.topic = said.topic), 0))`

/** What was said in each conversation of a read, as far as the reader knows who said it. */
export async function talkByTopic(db: Db, reader: Id, readId: Id): Promise<Map<number, Talk>> {
  const talk = await rows<Talk>(db, sql`
    select counted.topic, counted.count, counted.unread, ${jsonObject<NonNullable<TalkTopic['last']>>({
      mine: sql`users.id = ${reader}`, author: personRecord, body: messages.body,
    })} as last
    from (
      select topic, count(*)::int as count, max(number) as latest,
        count(*) filter (where ${isUnread(reader)})::int as unread
      from messages said where read_id = ${readId} and ${seesPerson(reader, sql`author_id`)} group by topic
    ) counted
    join messages on read_id = ${readId} and messages.topic = counted.topic and number = latest
    join users on users.id = messages.author_id`)
  return new Map(talk.map(entry => [entry.topic, entry]))
}

/** Those of some reads in which something unread waits, for a reader to whom all of their conversations are open. */
export async function sharedReadsWithUnread(db: Db, reader: Id, readIds: readonly Id[]): Promise<Set<Id>> {
  const unread = await rows<{ id: Id }>(db, sql`
    select distinct read_id as id from messages said
    where read_id = any(${sqlArray(readIds, 'uuid')}) and ${isUnread(reader)} and ${seesPerson(reader, sql`author_id`)}`)
  return new Set(unread.map(({ id }) => id))
}

/** Of a locked conversation nothing is told, not even that somebody wrote. */
export function talkTopics(read: SharedRead, member: Member | undefined, talk: Map<number, Talk>): TalkTopic[] {
  return [{ topic: 0, opensAt: 0 }, ...topicsOf(read)].map(({ topic, opensAt }) => {
    const open = opensAt <= (member?.knownChapter ?? 0)
    const said = open ? talk.get(topic) : undefined
    const isWeek = read.kind === 'club' && topic > 0
    return {
      topic,
      week: isWeek ? topic : null,
      open,
      unread: said?.unread ?? 0,
      count: said?.count ?? 0,
      unlockChapter: isWeek ? opensAt : null,
      last: said?.last ?? null,
    }
  })
}

/** The conversation of a read that its reader may enter: the read, and who else may. */
async function enter(db: Db, reader: Id, readId: Id, topic: number): Promise<Id[]> {
  const read = requireFound((await loadSharedReads(db, reader, sql`group_reads.id = ${readId}`))[0])
  const own = requireFound(findMember(read, reader))
  if (own.status !== 'joined') throw new ApiError('not_found')
  const opensAt = topic === 0 ? 0 : topicsOf(read)[topic - 1]?.opensAt
  if (opensAt === undefined) throw new ApiError('invalid_topic', 'topic')
  if (own.knownChapter < opensAt) throw new ApiError('topic_locked')
  return read.members.filter(({ status, knownChapter }) => status === 'joined' && knownChapter >= opensAt)
    .map(({ person }) => person.id)
}

const pageLength = 100

/** The newest messages, those before one, or all after one: oldest first. */
export async function readMessages(
  db: Db, reader: Id, readId: Id, { topic, before, after }: MessagesQuery,
): Promise<JsonText<ChatMessage[]>> {
  await enter(db, reader, readId, topic)
  const edge = await numberOf(db, readId, topic, before ?? after)
  if (before && !edge) throw new ApiError('not_found')
  // The last message that a client has may be gone with its author's account: then the newest page helps it.
  const [part, length] = !edge ? [sql`true`, sql`${pageLength}`]
    : before ? [sql`number < ${edge}`, sql`${pageLength}`] : [sql`number > ${edge}`, sql`all`]
  const page = await queryJsonList<ChatMessage>(db, sql`
    select record from (
      select number, ${messageRecord(reader)} as record from messages join users on users.id = messages.author_id
      where read_id = ${readId} and topic = ${topic} and ${part} and ${seesPerson(reader, users.id)}
      order by number desc limit ${length}
    ) page order by number`)
  if (!before) await markSeen(db, reader, readId, topic)
  return page
}

async function numberOf(db: Db, readId: Id, topic: number, id: Id | undefined): Promise<number | undefined> {
  const message = id && await firstRow<{ number: number }>(db, sql`
    select number::int from messages where id = ${id} and read_id = ${readId} and topic = ${topic}`)
  return message ? message.number : undefined
}

/** Moves the mark of a conversation forward, to one message or to the last. */
export async function markSeen(db: Db, reader: Id, readId: Id, topic: number, messageId?: Id) {
  await db.execute(sql`
    insert into message_marks (user_id, read_id, topic, seen_number)
    select user_id, read_id, ${topic}, latest from read_members cross join (
      select max(number) as latest from messages
      where read_id = ${readId} and topic = ${topic} ${messageId ? sql`and id = ${messageId}` : sql``}) said
    where read_id = ${readId} and user_id = ${reader} and status = 'joined' and latest is not null
    on conflict (user_id, read_id, topic) do update
      set seen_number = greatest(message_marks.seen_number, excluded.seen_number)`)
}

export async function markMessagesSeen(db: Db, reader: Id, readId: Id, topic: number, messageId: Id) {
  await enter(db, reader, readId, topic)
  await markSeen(db, reader, readId, topic, messageId)
}

export function sendMessage(
  db: Db, reader: Id, readId: Id, { id: ownId, topic, body }: MessageInput,
): Promise<JsonText<ChatMessage>> {
  return db.transaction(async tx => {
    // One after another: whoever has seen a message has seen all with a lower number.
    const read = await lockSharedRead(tx, readId)
    // A club has gone on to its next book: no page leads to the talk about this one any more.
    if (read?.endedAt) throw new ApiError('not_found')
    const to = await enter(tx, reader, readId, topic)
    const place = { id: ownId, readId, topic, authorId: reader }
    const [message] = await tx.insert(messages).values({ ...place, body })
      .onConflictDoNothing().returning({ id: messages.id })
    if (message) await publishEvent(tx, { kind: 'message', to, messageId: message.id })
    const { id } = message ?? requireFound(await sentBefore(tx, place))
    return requireFound(await messageFor(tx, reader, id))
  })
}

/** What its writer sends again, not having heard that it arrived; nobody else can ask for a message by its id. */
const sentBefore = (tx: Db, message: Pick<ChatMessage, 'topic'> & { id?: Id, readId: Id, authorId: Id }) =>
  firstRow<{ id: Id }>(tx, sql`
    select id from messages
    where id = ${message.id} and read_id = ${message.readId} and topic = ${message.topic} and author_id = ${message.authorId}`)
