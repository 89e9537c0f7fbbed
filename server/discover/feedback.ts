/*
 * Stores a reader's quick reactions to a work, a dismissal or a rating. Each write first requires
 * the work to exist, in the same transaction, and keeps one row per reader and work, so a repeated
 * reaction replaces the earlier one.
 */
import { and, eq, isNull } from 'drizzle-orm'
import type { DismissKind } from '@contract/keys'
import type { Id } from '@contract/records'
import { requireWork } from '../books/works'
import type { Db } from '../db'
import { dismissals, quickRatings, userBooks } from '../db/schema'
import { libraryTransaction } from '../library/readings'

/** Stops suggesting a work to the reader. */
export function dismiss(db: Db, reader: Id, workId: Id, kind: DismissKind): Promise<void> {
  return db.transaction(async tx => {
    await requireWork(tx, workId)
    await tx.insert(dismissals).values({ userId: reader, workId, kind })
      .onConflictDoUpdate({ target: [dismissals.userId, dismissals.workId], set: { kind } })
  })
}

/** Stores a rating without adding the work to a shelf. A finished book without a rating gets this one, too. */
export function rateQuickly(db: Db, reader: Id, workId: Id, rating: number): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    await requireWork(tx, workId)
    await tx.insert(quickRatings).values({ userId: reader, workId, rating })
      .onConflictDoUpdate({ target: [quickRatings.userId, quickRatings.workId], set: { rating } })
    const isNewestReading = and(eq(userBooks.userId, reader), eq(userBooks.workId, workId), eq(userBooks.newest, true))
    // Limits the update to a finished newest reading with no rating. A book still being read is
    // left alone, and a rating already on the shelf is not overwritten here.
    const isReadWithoutRating = and(eq(userBooks.status, 'read'), isNull(userBooks.rating))
    await tx.update(userBooks).set({ rating }).where(and(isNewestReading, isReadWithoutRating))
  })
}
