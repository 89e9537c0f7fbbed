import type { BookReview, Id } from '@contract/records'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'

/** Loads the reader's review of a book, or null if there is none. */
export const loadPostedReview = (userBookId: Id, timeoutMs?: number): Promise<BookReview | null> =>
  call('GET /library/:id/review', { params: { id: userBookId }, timeoutMs }).catch(error => {
    if (error instanceof ApiError && error.status === 404) return null
    throw error
  })
