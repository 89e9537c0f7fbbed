import { sql } from 'drizzle-orm'
import type { Book, DiscoverTip, Id, Reason } from '@contract/records'
import { withAvoidedTopics } from '../books/warnings'
import { queryJsonList, sqlArray, type Db } from '../db'
import { bookRecord, viewerJoins } from '../records/bookRecords'
import { loadFriendEntries, type Friends } from './friends'

/** Builds the tip for a work. Null if the work has just been deleted. */
export type TipBuilder = (workId: Id, reason: Reason | null) => DiscoverTip | null

/** Loads the works of all tips on a page at once. Tips for `otherIds` don't show what friends think. */
export async function loadTipBuilder(
  db: Db, reader: Id, friends: Friends, idsForFriendEntries: readonly Id[], otherIds: readonly Id[] = [],
): Promise<TipBuilder> {
  const allWorkIds = [...new Set([...idsForFriendEntries, ...otherIds])]
  const records = await queryJsonList<Book>(db, sql`
    select ${withAvoidedTopics(bookRecord, reader)} as record from works ${viewerJoins(reader)}
    where works.id = any(${sqlArray(allWorkIds, 'uuid')})`)
  const booksById = new Map(records.parse().map(book => [book.id, book]))
  const entriesByWork = await loadFriendEntries(db, reader, friends, idsForFriendEntries)
  return (workId, reason) => {
    const book = booksById.get(workId)
    return book ? { book, reason, friends: entriesByWork.get(workId) ?? [] } : null
  }
}
