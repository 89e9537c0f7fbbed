import type { BookReview, Id } from '@contract/records'
import { readStored, writeStored } from '@/utils/browser/storage'

/** What the reader has written and not posted. Phones close an app while its reader looks something up elsewhere. */
export interface UnsentReview {
  /** Only the app of this reader shows it. */
  readerId: Id
  userBookId: Id
  draft: BookReview
  /** What had been posted before, and the stars of the book. */
  saved: BookReview | null
  bookRating: number | null | undefined
}

const storageKey = 'ruvo.unsentReview'

export const keepReview = (review: UnsentReview) => writeStored(storageKey, review)
export const forgetReview = () => writeStored(storageKey, null)

/** The stars of a review are those of its book, and change with them. */
const withoutStars = (review: BookReview | null) => JSON.stringify(review && { ...review, rating: null })

/** Null also when the review has been posted elsewhere since. */
export function unsentReview(readerId: Id, userBookId: Id, saved: BookReview | null): UnsentReview | null {
  const kept = readStored<UnsentReview>(storageKey)
  const isTheirs = kept?.readerId === readerId && kept.userBookId === userBookId
  return isTheirs && withoutStars(kept.saved) === withoutStars(saved) ? kept : null
}
