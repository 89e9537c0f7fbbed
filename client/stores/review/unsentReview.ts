import type { BookReview, Id } from '@contract/records'
import { readStored, writeStored } from '@/utils/browser/storage'

/** What the reader has written and not posted. Phones close an app while its reader looks something up elsewhere. */
export interface UnsentReview {
  userBookId: Id
  draft: BookReview
  /** What had been posted before, and the stars of the book. */
  saved: BookReview | null
  bookRating: number | null | undefined
}

/** Each reader of a device finds only their own. */
const keyOf = (readerId: Id) => `ruvo.unsentReview.${readerId}`

/** Null when it has been posted. */
export const keepReview = (readerId: Id, review: UnsentReview | null) => writeStored(keyOf(readerId), review)

/** The stars of a review are those of its book, and change with them. */
const withoutStars = (review: BookReview | null) => JSON.stringify(review && { ...review, rating: null })

/** Null also when the review has been posted elsewhere since. */
export function unsentReview(readerId: Id, userBookId: Id, saved: BookReview | null): UnsentReview | null {
  const kept = readStored<UnsentReview>(keyOf(readerId))
  return kept?.userBookId === userBookId && withoutStars(kept.saved) === withoutStars(saved) ? kept : null
}
