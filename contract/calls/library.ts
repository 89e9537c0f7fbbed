/*
 * Types the calls for the books in a user's library, with their progress, rereads and reviews, and
 * for reading sessions. Paths with `:id` name the library entry, and request types come from the
 * library schemas.
 */
import type * as records from '../records'
import type * as schemas from '../requests/library'
import type { In } from './types'

/**
 * `PATCH` answers a `ChangedUserBook`, not the `UserBook` that reading, adding and rereading give,
 * so callers can't treat the two as the same type.
 */
export interface LibraryCalls {
  'GET /library': { query: In<typeof schemas.libraryQuery>, answer: records.UserBook[] }
  'GET /library/:id': { answer: records.UserBook }
  'POST /library': { body: In<typeof schemas.newBook>, answer: records.UserBook }
  'PATCH /library/:id': { body: In<typeof schemas.bookChange>, answer: records.ChangedUserBook }
  'DELETE /library/:id': { answer: void }
  'PUT /library/:id/private': { body: In<typeof schemas.privateMark>, answer: void }
  'POST /library/:id/progress': { body: In<typeof schemas.progress>, answer: records.ProgressResult }
  'POST /library/:id/reread': { answer: records.UserBook }

  'GET /library/:id/review': { answer: records.BookReview }
  'GET /library/:id/review/audience': { answer: records.ReviewAudience }
  'PUT /library/:id/review': { body: In<typeof schemas.review>, answer: records.BookReview }

  'POST /sessions': { body: In<typeof schemas.session>, answer: records.SessionResult }
}
