/*
 * Prepares the optional cover photo first, then does the rest in one library transaction: it finds
 * or adds the work, attaches the photo, puts the book on the reader's shelves and reads the entry
 * back. The work's id from the first of these steps ties the others together, so their order
 * matters.
 */
import type { Id, UserBook } from '@contract/records'
import type { ManualBook } from '@contract/requests/books'
import type { Db, JsonText } from '../db'
import { ApiError } from '../http/errors'
import { libraryTransaction, loadUserBook } from '../library/readings'
import { addBookInTransaction } from '../library/userBooks'
import { decodeJpeg } from '../pictures/decode'
import { preparePicture } from '../pictures/store'
import { saveCoverPhoto } from './covers'
import { findOrAddWorks } from './works'

/** Adds a book that the reader has entered by hand, both to the shared catalogue and to the reader's shelves. */
export async function addManualBook(db: Db, reader: Id, book: ManualBook): Promise<JsonText<UserBook>> {
  const image = book.cover ? await decodeJpeg(book.cover, 'invalid_cover', 'too_large') : null
  const photo = image && await preparePicture(image, 'photo')
  return libraryTransaction(db, reader, async tx => {
    // The list holds a single book, so the first id returned belongs to it.
    const [workId = ''] = await findOrAddWorks(tx, [{
      title: book.title,
      authors: [{ name: book.author }],
      firstPublished: book.year ?? undefined,
      pages: book.pages ?? undefined,
      editions: [{ isbn: book.isbn, isUnverified: true, pages: book.pages ?? undefined }],
    }])
    const { id, title, status, format, localDate } = book
    if (photo) await saveCoverPhoto(tx, reader, workId, photo)
    const userBookId = await addBookInTransaction(tx, reader, {
      id, workId, title, status, format, localDate, pageCount: book.pages,
    })
    // No id means that no entry was added, so there is nothing to load.
    if (!userBookId) throw new ApiError('already_in_library')
    return loadUserBook(tx, reader, userBookId)
  })
}
