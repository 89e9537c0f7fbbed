import type * as told from '../records'
import type * as input from '../requests/books'
import type { In } from './types'

export interface BookCalls {
  'GET /books/search': { query: In<typeof input.search>, answer: told.SearchResponse }
  'GET /books/search/remote': { query: In<typeof input.remoteSearch>, answer: told.SearchResponse }
  'GET /books/:id': { answer: told.BookDetail }
  'POST /books/manual': { body: In<typeof input.manualBook>, answer: told.UserBook }

  'GET /books/:id/covers': { answer: told.CoverChoice }
  'PUT /books/:id/cover-choice': { body: In<typeof input.coverChoice>, answer: told.BookCover }
  'PUT /books/:id/cover-photo': { body: In<typeof input.coverPhoto>, answer: told.BookCover }
  'POST /books/:id/cover-report': { body: In<typeof input.coverReport>, answer: told.BookCover }

  'GET /authors/:id': { answer: told.Author }
  'PUT /authors/:id/follow': { body: In<typeof input.authorFollow>, answer: { following: boolean, notify: boolean } }
}
