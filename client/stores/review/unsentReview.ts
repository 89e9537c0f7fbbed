import type { BookReview, Id } from '@contract/records'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

/** An unposted review. It is stored on the device because phones may close an app in the background. */
export interface UnsentReview {
  userBookId: Id
  draft: BookReview
  /** The posted review and the book's rating when they were last merged into the draft. */
  saved: BookReview | null
  bookRating: number | null | undefined
  /** The draft that was sent last, if its response got lost. Older app versions didn't store it. */
  sent?: BookReview
}

/** Each reader has one unposted review per book. */
const storageKey = (readerId: Id, userBookId: Id) => `ruvo.unsentReview.${readerId}/${userBookId}`

export const storeUnsentReview = (readerId: Id, review: UnsentReview) =>
  writeStoredJson(storageKey(readerId, review.userBookId), review)
export const removeUnsentReview = (readerId: Id, userBookId: Id) =>
  writeStoredJson(storageKey(readerId, userBookId), null)

export function findUnsentReview(readerId: Id, userBookId: Id): UnsentReview | null {
  migrateSingleReview(readerId)
  return readStoredJson(storageKey(readerId, userBookId))
}

/** Older app versions stored only one review per reader. */
function migrateSingleReview(readerId: Id) {
  const key = `ruvo.unsentReview.${readerId}`
  const review = readStoredJson<UnsentReview>(key)
  if (!review) return
  storeUnsentReview(readerId, review)
  writeStoredJson(key, null)
}
