/*
 * Registers the endpoints for books and authors on one `Routes` object. Each handler takes the
 * reader, the path's id and the `query` or `body` described by the schema beside the path, and
 * leaves the work to a function of another module. The handlers decide only what that function
 * gets and, for the two lookups, whether the answer waits for them.
 */
import * as input from '@contract/requests/books'
import { localDate } from '../http/days'
import { megabyte, Routes } from '../http/routes'
import { loadAuthorPage, updateAuthorFollow } from './authors'
import { chooseCover, loadCoverChoice, reportCover, setCoverPhoto } from './covers'
import { loadBookDetail } from './detail'
import { addManualBook } from './manual'
import { lookUpDetails, lookUpEditions } from './outsideCatalogue/lookUp'
import { search, searchRemote } from './searchBooks'

export const books = new Routes()

books.reader('GET /books/search', { query: input.search }, call => search(call, call.reader, call.query))

books.reader('GET /books/search/remote', { query: input.remoteSearch, limit: 'remoteSearch' }, call =>
  searchRemote(call, call.reader, call.query))

books.reader('GET /books/:id', {}, async call => {
  const book = await loadBookDetail(call.db, call.reader.id, call.params.id)
  // Not awaited, so the answer doesn't wait for the lookup. The book was loaded before, so
  // anything the lookup stores can only appear in a later request.
  lookUpDetails(call, call.params.id)
  return book
})

books.reader('POST /books/manual', { body: input.manualBook.extend({ localDate }), bodyLimit: 2 * megabyte },
  ({ db, reader, body }) => addManualBook(db, reader.id, body))

books.reader('GET /books/:id/covers', {}, async call => {
  // Must finish before the covers are loaded, so that they reflect what it stored. If it rejects,
  // the request fails without loading them.
  await lookUpEditions(call, call.params.id)
  return loadCoverChoice(call.db, call.reader.id, call.params.id)
})

books.reader('PUT /books/:id/cover-choice', { body: input.coverChoice }, ({ db, reader, params, body }) =>
  chooseCover(db, reader, params.id, body))

books.reader('PUT /books/:id/cover-photo', { body: input.coverPhoto, bodyLimit: 2 * megabyte },
  ({ db, reader, params, body }) => setCoverPhoto(db, reader, params.id, body.image))

books.reader('POST /books/:id/cover-report', { body: input.coverReport }, ({ db, reader, params, body }) =>
  reportCover(db, reader, params.id, body))

books.reader('GET /authors/:id', {}, ({ db, reader, params }) => loadAuthorPage(db, reader.id, params.id))

books.reader('PUT /authors/:id/follow', { body: input.authorFollow }, ({ db, reader, params, body }) =>
  updateAuthorFollow(db, reader.id, params.id, body))
