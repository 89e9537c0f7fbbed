/*
 * Loads and saves the review of one reading, whose rating sits in user_books while everything else
 * sits in reviews. A save is one library transaction: ownership, length, both writes, badges, then
 * a fresh load that already sees those writes. The loads filter by reader as well as id, so
 * somebody else's reading looks like a missing one.
 */
import { eq, sql } from 'drizzle-orm'
import type { BookReview, Id, ReviewAudience } from '@contract/records'
import { countCharacters, maxReplacementLength } from '@contract/reviewLength'
import { awardBadges } from '../badges/award'
import { todayIn, now } from '../clock'
import { firstRow, queryJson, type Db, type JsonText } from '../db'
import { reviews, userBooks } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { jsonObject } from '../records/jsonObject'
import { shownToOthers } from '../visibility'
import { libraryTransaction, requireOwnReading } from './readings'

const reviewRecord = jsonObject<BookReview>({
  rating: userBooks.rating,
  text: reviews.text,
  spoiler: reviews.spoiler,
  moods: reviews.moods,
  pace: reviews.pace,
  drivenBy: reviews.drivenBy,
  visibility: reviews.visibility,
  warnings: reviews.warnings,
})

export async function loadOwnReview(db: Db, reader: Id, id: Id): Promise<JsonText<BookReview>> {
  // The inner join gives no row for a reading without a review, so requireFound treats that like
  // an unknown id.
  return requireFound(await queryJson<BookReview>(db, sql`
    select ${reviewRecord} from reviews join user_books on user_books.id = reviews.user_book_id
    where user_books.id = ${id} and user_books.user_id = ${reader}`))
}

export async function loadReviewAudience(db: Db, reader: Id, id: Id): Promise<ReviewAudience> {
  return requireFound(await firstRow<ReviewAudience>(db, sql`
    select case when ${shownToOthers(userBooks.level)} then reviews_visibility else 'private' end as most
    from user_books join reader_settings on reader_settings.user_id = user_books.user_id
    where user_books.id = ${id} and user_books.user_id = ${reader}`))
}

/**
 * The limit depends on the stored text, so this must run before the upsert, or the new text would
 * be measured against itself. For a first review, maxReplacementLength gets undefined.
 */
async function requireAllowedLength(db: Db, id: Id, text: string) {
  const posted = await firstRow<{ text: string }>(db, sql`select text from reviews where user_book_id = ${id}`)
  if (countCharacters(text) > maxReplacementLength(posted?.text)) throw new ApiError('text_too_long')
}

export function saveReview(db: Db, reader: Reader, id: Id, { rating, ...review }: BookReview) {
  return libraryTransaction(db, reader.id, async tx => {
    // The length check and both writes below filter by id alone, so ownership has to be settled
    // first.
    await requireOwnReading(tx, reader.id, id)
    await requireAllowedLength(tx, id, review.text)
    // One review per reading: a second save takes the conflict branch, which also clears
    // `imported`.
    await tx.insert(reviews).values({ userBookId: id, ...review })
      .onConflictDoUpdate({ target: reviews.userBookId, set: { ...review, imported: false, updatedAt: now() } })
    await tx.update(userBooks).set({ rating }).where(eq(userBooks.id, id))
    const { visibility } = review
    await awardBadges(tx, reader.id, { today: todayIn(reader.timeZone), changed: ['reviews'], userBookId: id, visibility })
    return loadOwnReview(tx, reader.id, id)
  })
}
