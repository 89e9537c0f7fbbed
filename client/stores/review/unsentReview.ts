import type { BookReview, Id } from '@contract/records'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

/** What the reader has written and not posted. Phones close an app while its reader looks something up elsewhere. */
export interface UnsentReview {
  userBookId: Id
  draft: BookReview
  /** What had been posted before, and the stars of the book. */
  saved: BookReview | null
  bookRating: number | null | undefined
}

/** Each reader of a device finds only their own: one for each book. */
const storageKey = (readerId: Id, userBookId: Id) => `ruvo.unsentReview.${readerId}/${userBookId}`

export const storeUnsentReview = (readerId: Id, review: UnsentReview) =>
  writeStoredJson(storageKey(readerId, review.userBookId), review)
export const removeUnsentReview = (readerId: Id, userBookId: Id) =>
  writeStoredJson(storageKey(readerId, userBookId), null)

/** The stars of a review are those of its book, and change with them. */
const contentWithoutRating = (review: BookReview | null) => JSON.stringify(review && { ...review, rating: null })

/** Null also when the review has been posted elsewhere since. */
export function findUnsentReview(readerId: Id, userBookId: Id, saved: BookReview | null): UnsentReview | null {
  migrateSingleReview(readerId)
  const stored = readStoredJson<UnsentReview>(storageKey(readerId, userBookId))
  return stored && contentWithoutRating(stored.saved) === contentWithoutRating(saved) ? stored : null
}

/** Devices used to keep a single one for each reader, whichever book it was about. */
function migrateSingleReview(readerId: Id) {
  const key = `ruvo.unsentReview.${readerId}`
  const review = readStoredJson<UnsentReview>(key)
  if (!review) return
  storeUnsentReview(readerId, review)
  writeStoredJson(key, null)
}
