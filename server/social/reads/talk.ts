import { sql, type SQL } from 'drizzle-orm'
import type { ChatMessage, Id, TalkTopic } from '@contract/records'
import type { MessageInput, MessagesQuery } from '@contract/requests/social'
import { firstRow, queryJsonList, sqlArray, rows, type Db, type JsonText } from '../../db'
import { messages, users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { publishEvent } from '../../live'
import { loadMessageFor, messageRecord } from '../../live/messages'
import { jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { seesPerson } from '../../visibility'
import { lockSharedRead } from './joining'
import { topicsOf, type Topic } from './schedule'
import { findMember, requireSharedRead, type Member, type SharedRead } from './sharedReads'

const generalTopic: Topic = { topic: 0, opensAtChapter: 0 }

type MessageSummary = Pick<TalkTopic, 'topic' | 'count' | 'unread' | 'last'>

/** Whether somebody else wrote a message that the reader hasn't seen, for a query from `messages`. */
const isUnread = (reader: Id) => sql`(messages.author_id <> ${reader} and messages.number > coalesce((
  select seen_number from message_marks seen
  where seen.user_id = ${reader} and seen.read_id = messages.read_id and seen.topic = messages.topic), 0))`

/** Counts the messages of each conversation and loads the last one. Messages by hidden authors are left out. */
export async function loadMessageSummaries(db: Db, reader: Id, readId: Id): Promise<Map<number, MessageSummary>> {
  const countedTopics = sql`
    select topic, count(*)::int as count, max(number) as last_number,
      count(*) filter (where ${isUnread(reader)})::int as unread
    from messages where read_id = ${readId} and ${seesPerson(reader, sql`author_id`)} group by topic`
  const lastMessage = jsonObject<NonNullable<TalkTopic['last']>>({
    mine: sql`users.id = ${reader}`, author: personRecord, body: messages.body,
  })
  const summaries = await rows<MessageSummary>(db, sql`
    select counted.topic, counted.count, counted.unread, ${lastMessage} as last
    from (${countedTopics}) counted
    join messages on read_id = ${readId} and messages.topic = counted.topic and number = last_number
    join users on users.id = messages.author_id`)
  return new Map(summaries.map(summary => [summary.topic, summary]))
}

/** Finds reads with unread messages. It ignores chapter locks, so pass only reads that the reader has finished. */
export async function findReadsWithUnread(db: Db, reader: Id, readIds: readonly Id[]): Promise<Set<Id>> {
  const unread = await rows<{ id: Id }>(db, sql`
    select distinct read_id as id from messages
    where read_id = any(${sqlArray(readIds, 'uuid')}) and ${isUnread(reader)} and ${seesPerson(reader, sql`author_id`)}`)
  return new Set(unread.map(({ id }) => id))
}

/** Locked conversations look empty, so that not even the number of messages is a spoiler. */
export function buildTopics(
  sharedRead: SharedRead, member: Member | undefined, summaries: Map<number, MessageSummary>,
): TalkTopic[] {
  return [generalTopic, ...topicsOf(sharedRead)].map(({ topic, opensAtChapter }) => {
    const open = opensAtChapter <= (member?.knownChapter ?? 0)
    const visibleSummary = open ? summaries.get(topic) : undefined
    const isWeek = sharedRead.kind === 'club' && topic > 0
    return {
      topic,
      week: isWeek ? topic : null,
      open,
      unread: visibleSummary?.unread ?? 0,
      count: visibleSummary?.count ?? 0,
      unlockChapter: isWeek ? opensAtChapter : null,
      last: visibleSummary?.last ?? null,
    }
  })
}

interface OpenTopic { sharedRead: SharedRead, opensAtChapter: number }

/** Throws unless the reader is a member and has read far enough for the conversation. */
async function requireOpenTopic(db: Db, reader: Id, readId: Id, topic: number): Promise<OpenTopic> {
  const sharedRead = await requireSharedRead(db, reader, readId)
  const viewer = requireFound(findMember(sharedRead, reader))
  if (viewer.status !== 'joined') throw new ApiError('not_found')
  const requestedTopic = [generalTopic, ...topicsOf(sharedRead)][topic]
  if (!requestedTopic) throw new ApiError('invalid_topic', 'topic')
  const { opensAtChapter } = requestedTopic
  if (viewer.knownChapter < opensAtChapter) throw new ApiError('topic_locked')
  return { sharedRead, opensAtChapter }
}

function membersWhoCanOpen({ sharedRead, opensAtChapter }: OpenTopic): Id[] {
  return sharedRead.members.filter(({ status, knownChapter }) => status === 'joined' && knownChapter >= opensAtChapter)
    .map(({ person }) => person.id)
}

const messagesPerPage = 100

/** Loads the latest messages, the last ones before `before`, or all after `after`. The oldest comes first. */
export async function loadMessagesAndMarkSeen(db: Db, reader: Id, readId: Id, { topic, before, after }: MessagesQuery) {
  await requireOpenTopic(db, reader, readId, topic)
  const isOlderPage = before !== undefined
  const boundaryNumber = await findMessageNumber(db, readId, topic, isOlderPage ? before : after)
  if (isOlderPage && !boundaryNumber) throw new ApiError('not_found')
  const { range, limit } = pageConditions(boundaryNumber, isOlderPage)
  const page = await queryJsonList<ChatMessage>(db, sql`
    select record from (
      select number, ${messageRecord(reader)} as record from messages join users on users.id = messages.author_id
      where read_id = ${readId} and topic = ${topic} and ${range} and ${seesPerson(reader, users.id)}
      order by number desc limit ${limit}
    ) page order by number`)
  if (!isOlderPage) await advanceSeenMark(db, reader, readId, topic)
  return page
}

function pageConditions(boundaryNumber: number | undefined, isOlderPage: boolean): { range: SQL, limit: SQL } {
  // If there is no `after`, or if that message was deleted with its author's account, return the latest page.
  if (!boundaryNumber) return { range: sql`true`, limit: sql`${messagesPerPage}` }
  if (isOlderPage) return { range: sql`number < ${boundaryNumber}`, limit: sql`${messagesPerPage}` }
  return { range: sql`number > ${boundaryNumber}`, limit: sql`all` }
}

async function findMessageNumber(db: Db, readId: Id, topic: number, id: Id | undefined): Promise<number | undefined> {
  const message = id && await firstRow<{ number: number }>(db, sql`
    select number::int from messages where id = ${id} and read_id = ${readId} and topic = ${topic}`)
  return message ? message.number : undefined
}

/** Marks a conversation as seen up to a message, or up to the latest one. It never moves the mark back. */
export async function advanceSeenMark(db: Db, reader: Id, readId: Id, topic: number, messageId?: Id) {
  const mayBeLastSeen = messageId ? sql`id = ${messageId}` : sql`true`
  await db.execute(sql`
    insert into message_marks (user_id, read_id, topic, seen_number)
    select user_id, read_id, ${topic}, last_seen_number from read_members cross join (
      select max(number) as last_seen_number from messages
      where read_id = ${readId} and topic = ${topic} and ${mayBeLastSeen}) last_seen
    where read_id = ${readId} and user_id = ${reader} and status = 'joined' and last_seen_number is not null
    on conflict (user_id, read_id, topic) do update
      set seen_number = greatest(message_marks.seen_number, excluded.seen_number)`)
}

export async function markMessagesSeen(db: Db, reader: Id, readId: Id, topic: number, messageId: Id) {
  await requireOpenTopic(db, reader, readId, topic)
  await advanceSeenMark(db, reader, readId, topic, messageId)
}

export function sendMessage(db: Db, reader: Id, readId: Id, input: MessageInput): Promise<JsonText<ChatMessage>> {
  const { id: idFromClient, topic, body } = input
  return db.transaction(async tx => {
    // Lock the shared read, so that no message with a lower number can appear after a reader has seen this one.
    const sharedRead = await lockSharedRead(tx, readId)
    // Nobody could read the message, since no page links to the conversations of a club's earlier books.
    if (sharedRead?.endedAt) throw new ApiError('not_found')
    const openTopic = await requireOpenTopic(tx, reader, readId, topic)
    const messageKey = { id: idFromClient, readId, topic, authorId: reader }
    const [newMessage] = await tx.insert(messages).values({ ...messageKey, body })
      .onConflictDoNothing().returning({ id: messages.id })
    if (newMessage) {
      await publishEvent(tx, { kind: 'message', to: membersWhoCanOpen(openTopic), messageId: newMessage.id })
    }
    const { id } = newMessage ?? requireFound(await findStoredMessage(tx, messageKey))
    return requireFound(await loadMessageFor(tx, reader, id))
  })
}

/** Finds the stored message if its author sends it again after a lost response. Others can't load it by its id. */
const findStoredMessage = (tx: Db, message: Pick<ChatMessage, 'topic'> & { id?: Id, readId: Id, authorId: Id }) =>
  firstRow<{ id: Id }>(tx, sql`
    select id from messages
    where id = ${message.id} and read_id = ${message.readId} and topic = ${message.topic} and author_id = ${message.authorId}`)
