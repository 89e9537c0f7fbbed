import { sql } from 'drizzle-orm'
import type { ChatMessage, Id } from '@contract/records'
import { queryJson, type Db, type JsonText } from '../db'
import { messages, users } from '../db/schema'
import { instant, jsonObject } from '../records/jsonObject'
import { personRecord } from '../records/personRecord'
import { seesPerson } from '../visibility'

/** For queries that join `messages` with their authors as `users`. */
export const messageRecord = (readerId: Id) => jsonObject<ChatMessage>({
  id: messages.id,
  groupReadId: messages.readId,
  topic: messages.topic,
  author: personRecord,
  mine: sql`messages.author_id = ${readerId}`,
  body: messages.body,
  createdAt: instant(messages.createdAt),
})

/** Loads a message for one reader. Returns null if the reader or the author has blocked the other. */
export function loadMessageFor(db: Db, readerId: Id, messageId: Id): Promise<JsonText<ChatMessage> | null> {
  return queryJson<ChatMessage>(db, sql`
    select ${messageRecord(readerId)} from messages join users on users.id = messages.author_id
    where messages.id = ${messageId} and ${seesPerson(readerId, users.id)}`)
}
