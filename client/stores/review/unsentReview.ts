import type { BookReview, Id } from '@contract/records'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { isCompletedText } from '@/utils/reading/reviewDraft'

/** An unposted review. It is stored on the device because phones may close an app in the background. */
export interface UnsentReview {
  userBookId: Id
  draft: BookReview
  /** The posted review and the book's rating at that time. */
  saved: BookReview | null
  bookRating: number | null | undefined
}

/** Each reader has one unposted review per book. */
const storageKey = (readerId: Id, userBookId: Id) => `ruvo.unsentReview.${readerId}/${userBookId}`

export const storeUnsentReview = (readerId: Id, review: UnsentReview) =>
  writeStoredJson(storageKey(readerId, review.userBookId), review)
export const removeUnsentReview = (readerId: Id, userBookId: Id) =>
  writeStoredJson(storageKey(readerId, userBookId), null)

/**
 * Returns null if there is none, or if the posted text has been replaced since. An import may add a missing text, or
 * complete one that an earlier import cut off.
 */
export function findUnsentReview(readerId: Id, userBookId: Id, postedReview: BookReview | null): UnsentReview | null {
  migrateSingleReview(readerId)
  const stored = readStoredJson<UnsentReview>(storageKey(readerId, userBookId))
  const [earlierText, text] = [stored?.saved?.text ?? '', postedReview?.text ?? '']
  const wasReplaced = earlierText !== '' && text !== earlierText && !isCompletedText(earlierText, text)
  return wasReplaced ? null : stored
}

/** Older app versions stored only one review per reader. */
function migrateSingleReview(readerId: Id) {
  const key = `ruvo.unsentReview.${readerId}`
  const review = readStoredJson<UnsentReview>(key)
  if (!review) return
  storeUnsentReview(readerId, review)
  writeStoredJson(key, null)
}
