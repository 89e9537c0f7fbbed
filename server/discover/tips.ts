import { sql } from 'drizzle-orm'
import type { Book, DiscoverTip, Id, Reason } from '@contract/records'
import { withAvoided } from '../books/warnings'
import { jsonList, list, type Db } from '../db'
import { bookRecord, seenBy } from '../records/bookRecords'
import { friendEntries, type Friends } from './friends'

/** Makes a tip of a work's id; null when the work has just gone. */
export type TipOf = (workId: Id, reason: Reason | null) => DiscoverTip | null

/** Asks once for all that the tips of a page show of their works; of those that stand `alone` no friends are told. */
export async function describeTips(
  db: Db, reader: Id, friends: Friends, ids: readonly Id[], alone: readonly Id[] = [],
): Promise<TipOf> {
  const shown = [...new Set([...ids, ...alone])]
  const records = await jsonList<Book>(db, sql`
    select ${withAvoided(bookRecord, reader)} as record from works ${seenBy(reader)}
    where works.id = any(${list(shown, 'uuid')})`)
  const books = new Map(records.parse().map(book => [book.id, book]))
  const entries = await friendEntries(db, reader, friends, ids)
  return (workId, reason) => {
    const book = books.get(workId)
    return book ? { book, reason, friends: entries.get(workId) ?? [] } : null
  }
}
