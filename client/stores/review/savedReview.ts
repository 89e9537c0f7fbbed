import type { BookReview, Id } from '@contract/records'
import { ApiError, apiRequest } from '@/core/api'

/** What the reader has written about a book, or null when there is no review yet. */
export const savedReview = (userBookId: Id): Promise<BookReview | null> =>
  apiRequest<BookReview>(`/library/${userBookId}/review`).catch(error => {
    if (error instanceof ApiError && error.status === 404) return null
    throw error
  })
