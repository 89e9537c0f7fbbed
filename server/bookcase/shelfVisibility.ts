import { eq, sql, type SQL } from 'drizzle-orm'
import { tabs, type Visibility } from '@contract/keys'
import type { Book, Id, ShelfLevel, ShelfPrivacy } from '@contract/records'
import type { LevelChange } from '@contract/requests/bookcase'
import { firstRow, queryJsonList, type Db } from '../db'
import { customShelves, readerSettings } from '../db/schema'
import { writeSettings } from '../db/write'
import { requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { bookRecord, userBooksWithJoins } from '../records/bookRecords'
import { notifyFriends } from '../social/updates'
import { requireCustomShelf, shelfCounts } from './tabs'

type Levels = Pick<ShelfPrivacy, 'default' | 'builtin' | 'custom'>

/** Every shelf with its own level and the one that holds; `which` may leave books out of the counts. */
export async function shelvesWithVisibility(db: Db, reader: Id, which?: SQL): Promise<Levels> {
  const [settings] = await db.select({
    default: readerSettings.shelvesVisibility,
    read: readerSettings.readLevel,
    reading: readerSettings.readingLevel,
    tbr: readerSettings.tbrLevel,
    dnf: readerSettings.dnfLevel,
  }).from(readerSettings).where(eq(readerSettings.userId, reader))
  const levels = requireFound(settings)
  const counts = await shelfCounts(db, reader, which)
  const shelf = (key: ShelfLevel['key'], id: Id | null, name: string | null, level: Visibility | null): ShelfLevel =>
    ({ key, id, name, count: counts[id ?? key] ?? 0, level, effective: level ?? levels.default })
  const own = await db.select().from(customShelves).where(eq(customShelves.userId, reader))
    .orderBy(customShelves.createdAt, customShelves.id)
  return {
    default: levels.default,
    builtin: tabs.map(tab => shelf(tab, null, null, levels[tab])),
    custom: own.map(({ id, name, level }) => shelf('custom', id, name, level)),
  }
}

/** For a query with `user_books`: a work that was read again counts once. */
const isPrivateBook = sql`user_books.private and user_books.newest`

export async function countPrivateBooks(db: Db, reader: Id): Promise<number> {
  const marked = await firstRow<{ count: number }>(db, sql`
    select count(*)::int as count from user_books where user_books.user_id = ${reader} and ${isPrivateBook}`)
  return marked?.count ?? 0
}

export async function shelfPrivacy(db: Db, reader: Id): Promise<ShelfPrivacy> {
  const latest = await queryJsonList<Book>(db, sql`
    select ${bookRecord} as record from ${userBooksWithJoins(reader)} where user_books.user_id = ${reader} and ${isPrivateBook}
    order by user_books.private_at desc nulls last, user_books.id limit 3`)
  return {
    ...await shelvesWithVisibility(db, reader),
    privateBooks: { count: await countPrivateBooks(db, reader), books: latest.parse() },
  }
}

export function changeShelfVisibility(db: Db, reader: Id, { shelf, id, level }: LevelChange): Promise<ShelfPrivacy> {
  return libraryTransaction(db, reader, async tx => {
    if (shelf === 'custom') {
      await requireCustomShelf(tx, reader, id ?? '')
      await tx.update(customShelves).set({ level }).where(eq(customShelves.id, id ?? ''))
    } else {
      await writeSettings(tx, reader, { [`${shelf}Level`]: level })
    }
    await notifyFriends(tx, reader)
    return shelfPrivacy(tx, reader)
  })
}
