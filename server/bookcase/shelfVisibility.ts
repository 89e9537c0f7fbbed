/*
 * Reads and changes who may see a reader's shelves. A shelf without a level of its own follows the
 * default for the bookcase, and loading reports both values side by side. `loadShelfPrivacy` adds
 * the private books to that list, and `changeShelfVisibility` returns the same record after
 * writing one level, so a caller gets the whole new state at once.
 */
import { eq, sql, type SQL } from 'drizzle-orm'
import { tabs, type Visibility } from '@contract/keys'
import type { Book, Id, ShelfPrivacy } from '@contract/records'
import type { LevelChange } from '@contract/requests/bookcase'
import { firstRow, queryJsonList, type Db } from '../db'
import { customShelves, readerSettings } from '../db/schema'
import { writeSettings } from '../db/write'
import { requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { bookRecord, userBooksWithJoins } from '../records/bookRecords'
import { notifyFriends } from '../social/updates'
import { requireCustomShelf, loadShelfCounts } from './tabs'

type ShelfLevels = Pick<ShelfPrivacy, 'default' | 'builtin' | 'custom'>

/** Loads each shelf's own and effective visibility. `countOnly` is a condition for the books that count. */
export async function loadShelvesWithVisibility(
  db: Db, reader: Id, { countOnly }: { countOnly?: SQL } = {},
): Promise<ShelfLevels> {
  const [settings] = await db.select({
    default: readerSettings.shelvesVisibility,
    read: readerSettings.readLevel,
    reading: readerSettings.readingLevel,
    tbr: readerSettings.tbrLevel,
    dnf: readerSettings.dnfLevel,
  }).from(readerSettings).where(eq(readerSettings.userId, reader))
  const { default: defaultLevel, ...builtInLevels } = requireFound(settings)
  const counts = await loadShelfCounts(db, reader, countOnly)
  const customShelfRows = await db.select().from(customShelves).where(eq(customShelves.userId, reader))
    .orderBy(customShelves.createdAt, customShelves.id)

  // A null level means that the shelf inherits: with default `friends` its effective level is
  // `friends`, and it follows later changes of the default. A shelf missing from the counts gets
  // 0.
  const countAndLevels = (countKey: string, level: Visibility | null) =>
    ({ count: counts[countKey] ?? 0, level, effective: level ?? defaultLevel })
  return {
    default: defaultLevel,
    builtin: tabs.map(tab => ({ key: tab, id: null, name: null, ...countAndLevels(tab, builtInLevels[tab]) })),
    custom: customShelfRows.map(({ id, name, level }) => ({ key: 'custom', id, name, ...countAndLevels(id, level) })),
  }
}

/** Matches only the newest reading, so that a reread book counts once. For a query with `user_books`. */
const isPrivateBook = sql`user_books.private and user_books.newest`

export async function countPrivateBooks(db: Db, reader: Id): Promise<number> {
  const counted = await firstRow<{ count: number }>(db, sql`
    select count(*)::int as count from user_books where user_books.user_id = ${reader} and ${isPrivateBook}`)
  return counted?.count ?? 0
}

export async function loadShelfPrivacy(db: Db, reader: Id): Promise<ShelfPrivacy> {
  // The list holds at most the three books made private last, while the count below covers them
  // all.
  const latestPrivateBooks = await queryJsonList<Book>(db, sql`
    select ${bookRecord} as record from ${userBooksWithJoins(reader)} where user_books.user_id = ${reader} and ${isPrivateBook}
    order by user_books.private_at desc nulls last, user_books.id limit 3`)
  return {
    ...await loadShelvesWithVisibility(db, reader),
    privateBooks: { count: await countPrivateBooks(db, reader), books: latestPrivateBooks.parse() },
  }
}

export function changeShelfVisibility(
  db: Db, reader: Id, { shelf, id, level: visibility }: LevelChange,
): Promise<ShelfPrivacy> {
  return libraryTransaction(db, reader, async tx => {
    if (shelf === 'custom') {
      // The update below matches by shelf id alone, so this check is what keeps readers from
      // changing another reader's shelf. It also rejects a missing or malformed id.
      const customShelf = await requireCustomShelf(tx, reader, id)
      await tx.update(customShelves).set({ level: visibility }).where(eq(customShelves.id, customShelf.id))
    } else {
      // Builds the setting's name from the key of a built-in shelf: `tbr` writes `tbrLevel`. A
      // null level restores the default.
      await writeSettings(tx, reader, { [`${shelf}Level`]: visibility })
    }
    await notifyFriends(tx, reader)
    // Reads through `tx`, so that the result includes the level just written.
    return loadShelfPrivacy(tx, reader)
  })
}
