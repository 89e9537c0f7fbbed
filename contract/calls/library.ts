import type * as told from '../records'
import type * as input from '../requests/library'
import type { In } from './types'

export interface LibraryCalls {
  'GET /library': { query: In<typeof input.libraryQuery>, answer: told.UserBook[] }
  'GET /library/:id': { answer: told.UserBook }
  'POST /library': { body: In<typeof input.newBook>, answer: told.UserBook }
  'PATCH /library/:id': { body: In<typeof input.bookChange>, answer: told.ChangedUserBook }
  'DELETE /library/:id': { answer: void }
  'PUT /library/:id/private': { body: In<typeof input.privateMark>, answer: void }
  'POST /library/:id/progress': { body: In<typeof input.progress>, answer: told.ProgressResult }
  'POST /library/:id/reread': { answer: told.UserBook }

  'GET /library/:id/review': { answer: told.BookReview }
  'GET /library/:id/review/audience': { answer: told.ReviewAudience }
  'PUT /library/:id/review': { body: In<typeof input.review>, answer: told.BookReview }

  'POST /sessions': { body: In<typeof input.session>, answer: told.SessionResult }
}
