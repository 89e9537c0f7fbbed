/*
 * Manages the one link by which a reader shares their bookcase. Creating, replacing and deleting
 * it all end in `loadShareLink`, so each returns the full state: the token and what the link shows
 * or hides.
 */
import { randomInt } from 'node:crypto'
import { eq } from 'drizzle-orm'
import type { Id, ShelfEntry, ShelfLevel, ShelfShareLink } from '@contract/records'
import { now } from '../clock'
import type { Db } from '../db'
import { shareLinks } from '../db/schema'
import { ApiError } from '../http/errors'
import { countPublicBooks, loadFirstName, loadPublicAndHiddenShelves } from './sharedBookcase'
import { countPrivateBooks } from './shelfVisibility'

export async function loadShareLink(db: Db, reader: Id): Promise<ShelfShareLink> {
  const [link] = await db.select({ token: shareLinks.token }).from(shareLinks).where(eq(shareLinks.userId, reader))
  const { publicShelves, hiddenShelves } = await loadPublicAndHiddenShelves(db, reader)
  // Empty shelves are left out of the total only. With three public shelves, one of them empty,
  // the total is 2, but `shown` lists 3 and the link can be enabled.
  const publicShelvesWithBooks = publicShelves.filter(({ count }) => count > 0)
  return {
    active: link !== undefined,
    token: link?.token ?? null,
    canEnable: publicShelves.length > 0,
    firstName: await loadFirstName(db, reader),
    totals: { books: await countPublicBooks(db, reader), shelves: publicShelvesWithBooks.length },
    shown: publicShelves.map(shelfEntry),
    hidden: hiddenShelves.map(shelfEntry),
    privateBooks: await countPrivateBooks(db, reader),
  }
}

const shelfEntry = ({ key, id, name, count }: ShelfLevel): ShelfEntry => ({ key, id, name, count })

/** Creates a link with a new token, which disables the previous link. */
export function renewShareLink(db: Db, reader: Id): Promise<ShelfShareLink> {
  return db.transaction(async tx => {
    const { publicShelves } = await loadPublicAndHiddenShelves(tx, reader)
    // Thrown before the insert, so an existing link keeps its token.
    if (!publicShelves.length) throw new ApiError('nothing_public')
    const link = { token: newToken(), createdAt: now() }
    // The conflict on the reader's id overwrites their row, so the old token no longer matches
    // anything.
    await tx.insert(shareLinks).values({ userId: reader, ...link })
      .onConflictDoUpdate({ target: shareLinks.userId, set: link })
    return loadShareLink(tx, reader)
  })
}

const tokenCharacters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'
/**
 * `randomInt` draws evenly from the 62 characters with cryptographic randomness, which makes about
 * 131 bits for 22 of them.
 */
const newToken = () => Array.from({ length: 22 }, () => tokenCharacters[randomInt(tokenCharacters.length)]).join('')

export async function disableShareLink(db: Db, reader: Id): Promise<ShelfShareLink> {
  // Without a link nothing is deleted, and the result is the same inactive state.
  await db.delete(shareLinks).where(eq(shareLinks.userId, reader))
  return loadShareLink(db, reader)
}
