import { sql } from 'drizzle-orm'
import type { Book, DiscoverTip, Id, Reason } from '@contract/records'
import { withAvoidedTopics } from '../books/warnings'
import { queryJsonList, sqlArray, type Db } from '../db'
import { bookRecord, viewerJoins } from '../records/bookRecords'
import { friendEntries, type Friends } from './friends'

/** Makes a tip of a work's id; null when the work has just gone. */
export type TipBuilder = (workId: Id, reason: Reason | null) => DiscoverTip | null

/** Asks once for all that the tips of a page show of their works; of those that stand `alone` no friends are told. */
export async function loadTipBuilder(
  db: Db, reader: Id, friends: Friends, ids: readonly Id[], alone: readonly Id[] = [],
): Promise<TipBuilder> {
  const shown = [...new Set([...ids, ...alone])]
  const records = await queryJsonList<Book>(db, sql`
    select ${withAvoidedTopics(bookRecord, reader)} as record from works ${viewerJoins(reader)}
    where works.id = any(${sqlArray(shown, 'uuid')})`)
  const books = new Map(records.parse().map(book => [book.id, book]))
  const entries = await friendEntries(db, reader, friends, ids)
  return (workId, reason) => {
    const book = books.get(workId)
    return book ? { book, reason, friends: entries.get(workId) ?? [] } : null
  }
}
