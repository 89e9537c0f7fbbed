/*
 * Connects the bookcase's HTTP routes to the functions that do the work. Routes added with
 * `reader` act for the signed-in reader's id, while those added with `open` also answer guests,
 * for whom there may be no reader. Routes with a token first resolve it to the owner of the share
 * link, and load nothing if that fails.
 */
import * as input from '@contract/requests/bookcase'
import { requireFound } from '../http/errors'
import { Routes } from '../http/routes'
import { parseWidth, servePictureById } from '../pictures/serve'
import { moveBookToSlot } from './places'
import { changeShelfSettings, loadShelfSettings } from './settings'
import { loadBookcaseForReaders, requireShareLinkOwner, loadBookcaseForGuests, requirePublicCoverId } from './sharedBookcase'
import { renewShareLink, loadShareLink, disableShareLink } from './shareLink'
import { changeShelfVisibility, loadShelfPrivacy } from './shelfVisibility'
import { addShelf, removeShelf, replaceShelfBooks, loadCustomShelves } from './shelves'
import { loadTabBooks } from './tabs'

export const bookcase = new Routes()

bookcase.reader('GET /shelf/settings', {}, ({ db, reader }) => loadShelfSettings(db, reader.id))

bookcase.reader('PATCH /shelf/settings', { body: input.shelfChange }, ({ db, reader, body }) =>
  changeShelfSettings(db, reader.id, body))

bookcase.reader('GET /shelf/books', { query: input.tabQuery }, ({ db, reader, query }) =>
  loadTabBooks(db, reader.id, query.tab))

bookcase.reader('PUT /shelf/place', { body: input.placing }, ({ db, reader, body }) => moveBookToSlot(db, reader.id, body))

bookcase.reader('GET /shelves', {}, ({ db, reader }) => loadCustomShelves(db, reader.id))

bookcase.reader('POST /shelves', { body: input.newShelf }, ({ db, reader, body }) => addShelf(db, reader.id, body))

bookcase.reader('PUT /shelves/:id/books', { body: input.shelfContent }, ({ db, reader, params, body }) =>
  replaceShelfBooks(db, reader.id, params.id, body.userBookIds))

bookcase.reader('DELETE /shelves/:id', {}, ({ db, reader, params }) => removeShelf(db, reader.id, params.id))

bookcase.reader('GET /privacy/shelves', {}, ({ db, reader }) => loadShelfPrivacy(db, reader.id))

bookcase.reader('PUT /privacy/shelves', { body: input.levelChange }, ({ db, reader, body }) =>
  changeShelfVisibility(db, reader.id, body))

bookcase.reader('GET /share-link', {}, ({ db, reader }) => loadShareLink(db, reader.id))

bookcase.reader('POST /share-link', {}, ({ db, reader }) => renewShareLink(db, reader.id))

bookcase.reader('DELETE /share-link', {}, ({ db, reader }) => disableShareLink(db, reader.id))

// Shows owners what guests would see. It needs no token, so it works before a link exists.
bookcase.reader('GET /share-link/preview', {}, ({ db, reader }) => loadBookcaseForGuests(db, reader.id))

// Readers get the version with openable books. Passing their id lets a block between them and the
// owner hide the bookcase.
bookcase.reader('GET /k/:token', {}, async ({ db, reader, params }) =>
  loadBookcaseForReaders(db, await requireShareLinkOwner(db, params.token, reader.id), reader.id))

// A signed-in reader may use the guest route too, and a block then applies here as well.
bookcase.open('GET /public/k/:token', { limit: 'publicCase' }, async ({ db, reader, params }) =>
  loadBookcaseForGuests(db, await requireShareLinkOwner(db, params.token, reader?.id ?? null)))

bookcase.open('GET /public/k/:token/cover/:index', { limit: 'none' }, async ({ db, params, http }) => {
  // Accepts one to six digits only: `12` passes, while `-1`, `1.5` and `1234567` end as not found
  // before any query.
  const index = requireFound(/^\d{1,6}$/.exec(params.index)?.[0])
  // The viewer is null even for signed-in readers, so the response doesn't depend on who asks.
  // That is what lets shared caches keep it for 300 seconds.
  const owner = await requireShareLinkOwner(db, params.token, null)
  const picture = await requirePublicCoverId(db, owner, Number(index), http.req.query('v'))
  return servePictureById(db, picture, parseWidth(http.req.query('w')), 'public, max-age=300')
})
