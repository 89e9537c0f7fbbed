import { sql } from 'drizzle-orm'
import type { Book, DiscoverTip, Id, Reason } from '@contract/records'
import { withAvoidedTopics } from '../books/warnings'
import { queryJsonList, sqlArray, type Db } from '../db'
import { bookRecord, viewerJoins } from '../records/bookRecords'
import { loadFriendEntries, type Friends } from './friends'

/** Builds the tip for a work. Null if the work has just been deleted. */
export type TipBuilder = (workId: Id, reason: Reason | null) => DiscoverTip | null

/** Loads the works of all tips on a page at once, with friends' entries except for `idsWithoutFriends`. */
export async function loadTipBuilder(
  db: Db, reader: Id, friends: Friends, ids: readonly Id[], idsWithoutFriends: readonly Id[] = [],
): Promise<TipBuilder> {
  const allIds = [...new Set([...ids, ...idsWithoutFriends])]
  const records = await queryJsonList<Book>(db, sql`
    select ${withAvoidedTopics(bookRecord, reader)} as record from works ${viewerJoins(reader)}
    where works.id = any(${sqlArray(allIds, 'uuid')})`)
  const books = new Map(records.parse().map(book => [book.id, book]))
  const friendEntries = await loadFriendEntries(db, reader, friends, ids)
  return (workId, reason) => {
    const book = books.get(workId)
    return book ? { book, reason, friends: friendEntries.get(workId) ?? [] } : null
  }
}
