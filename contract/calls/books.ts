/*
 * Types the calls for searching books, reading or adding one, choosing and reporting covers, and
 * following authors. Both searches answer a `SearchResponse`, so a caller can handle their results
 * alike although their queries have different schemas.
 */
import type * as records from '../records'
import type * as schemas from '../requests/books'
import type { In } from './types'

/**
 * `/books/search` also fits the pattern `/books/:id`, so a router that takes the first match needs
 * the search route first.
 */
export interface BookCalls {
  'GET /books/search': { query: In<typeof schemas.search>, answer: records.SearchResponse }
  'GET /books/search/remote': { query: In<typeof schemas.remoteSearch>, answer: records.SearchResponse }
  'GET /books/:id': { answer: records.BookDetail }
  'POST /books/manual': { body: In<typeof schemas.manualBook>, answer: records.UserBook }

  'GET /books/:id/covers': { answer: records.CoverChoice }
  'PUT /books/:id/cover-choice': { body: In<typeof schemas.coverChoice>, answer: records.BookCover }
  'PUT /books/:id/cover-photo': { body: In<typeof schemas.coverPhoto>, answer: records.BookCover }
  'POST /books/:id/cover-report': { body: In<typeof schemas.coverReport>, answer: records.BookCover }

  'GET /authors/:id': { answer: records.Author }
  'PUT /authors/:id/follow': { body: In<typeof schemas.authorFollow>, answer: { following: boolean, notify: boolean } }
}
