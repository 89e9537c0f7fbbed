/*
 * Maps the library's HTTP requests to the functions that do the work. Each handler takes the
 * reader from the request's context and passes it on, so that those functions can limit their
 * queries to that reader. Handlers only reshape input; transactions and ownership checks happen
 * further down.
 */
import * as input from '@contract/requests/library'
import { localDate } from '../http/days'
import { Routes } from '../http/routes'
import { logProgress } from './progress'
import { loadUserBook } from './readings'
import { saveSession } from './readingSessions'
import { loadOwnReview, loadReviewAudience, saveReview } from './reviews'
import { addToLibrary, changeBook, setPrivate, removeBook, reread, loadUserBooks } from './userBooks'

export const library = new Routes()

library.reader('GET /library', { query: input.libraryQuery }, ({ db, reader, query }) =>
  loadUserBooks(db, reader.id, query.status))

library.reader('GET /library/:id', {}, ({ db, reader, params }) => loadUserBook(db, reader.id, params.id))

// `bookId` becomes `workId`, and a missing `scanned` counts as false. The other fields pass
// unchanged, including an optional `id`, by which a repeated request gets the reading it added
// before instead of an error.
library.reader('POST /library', { body: input.newBook.extend({ localDate }) }, ({ db, reader, body }) => {
  const { bookId, scanned, ...book } = body
  return addToLibrary(db, reader.id, { ...book, workId: bookId, scanned: scanned ?? false })
})

// changeBook treats fields other than localDate, status and pageCount as columns to save, so a
// field added to this schema reaches saveReading.
library.reader('PATCH /library/:id', { body: input.bookChange.extend({ localDate }) },
  ({ db, reader, params, body }) => changeBook(db, reader.id, params.id, body))

library.reader('DELETE /library/:id', {}, ({ db, reader, params }) => removeBook(db, reader.id, params.id))

// The id names one reading, but the mark applies to all the reader's readings of that work.
library.reader('PUT /library/:id/private', { body: input.privateMark }, ({ db, reader, params, body }) =>
  setPrivate(db, reader.id, params.id, body.private))

library.reader('POST /library/:id/progress', { body: input.progress }, ({ db, reader, params, body }) =>
  logProgress(db, reader, params.id, body))

// Passes the whole reader, since without a localDate in the request the day comes from the
// reader's time zone. The returned reading may have another id than the path.
library.reader('POST /library/:id/reread', {}, ({ db, reader, params }) => reread(db, reader, params.id))

library.reader('GET /library/:id/review', {}, ({ db, reader, params }) => loadOwnReview(db, reader.id, params.id))

library.reader('GET /library/:id/review/audience', {}, ({ db, reader, params }) =>
  loadReviewAudience(db, reader.id, params.id))

library.reader('PUT /library/:id/review', { body: input.review }, ({ db, reader, params, body }) =>
  saveReview(db, reader, params.id, body))

library.reader('POST /sessions', { body: input.session }, ({ db, reader, body }) => saveSession(db, reader, body))
