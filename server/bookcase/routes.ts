import * as input from '@contract/requests/bookcase'
import { found } from '../http/errors'
import { Routes } from '../http/routes'
import { askedWidth, servePictureById } from '../pictures/serve'
import { changeLevel, shelfPrivacy } from './levels'
import { renewLink, shareLink, switchOff } from './link'
import { placeBook } from './places'
import { changeShelfSettings, shelfSettings } from './settings'
import { memberCase, ownerOf, publicCase, publicPicture } from './sharedCase'
import { addShelf, removeShelf, replaceContent, shelfList } from './shelves'
import { tabBooks } from './tabs'

export const bookcase = new Routes()

bookcase.reader('GET /shelf/settings', {}, ({ db, reader }) => shelfSettings(db, reader.id))

bookcase.reader('PATCH /shelf/settings', { body: input.shelfChange }, ({ db, reader, body }) =>
  changeShelfSettings(db, reader.id, body))

bookcase.reader('GET /shelf/books', { query: input.tabQuery }, ({ db, reader, query }) =>
  tabBooks(db, reader.id, query.tab))

bookcase.reader('PUT /shelf/place', { body: input.placing }, ({ db, reader, body }) => placeBook(db, reader.id, body))

bookcase.reader('GET /shelves', {}, ({ db, reader }) => shelfList(db, reader.id))

bookcase.reader('POST /shelves', { body: input.newShelf }, ({ db, reader, body }) =>
  addShelf(db, reader.id, body))

bookcase.reader('PUT /shelves/:id/books', { body: input.shelfContent }, ({ db, reader, params, body }) =>
  replaceContent(db, reader.id, params.id, body.userBookIds))

bookcase.reader('DELETE /shelves/:id', {}, ({ db, reader, params }) => removeShelf(db, reader.id, params.id))

bookcase.reader('GET /privacy/shelves', {}, ({ db, reader }) => shelfPrivacy(db, reader.id))

bookcase.reader('PUT /privacy/shelves', { body: input.levelChange }, ({ db, reader, body }) =>
  changeLevel(db, reader.id, body))

bookcase.reader('GET /share-link', {}, ({ db, reader }) => shareLink(db, reader.id))

bookcase.reader('POST /share-link', {}, ({ db, reader }) => renewLink(db, reader.id))

bookcase.reader('DELETE /share-link', {}, ({ db, reader }) => switchOff(db, reader.id))

bookcase.reader('GET /share-link/preview', {}, ({ db, reader }) => publicCase(db, reader.id))

bookcase.reader('GET /k/:token', {}, async ({ db, reader, params }) =>
  memberCase(db, await ownerOf(db, params.token, reader.id), reader.id))

bookcase.open('GET /public/k/:token', { limit: 'publicCase' }, async ({ db, reader, params }) =>
  publicCase(db, await ownerOf(db, params.token, reader?.id ?? null)))

bookcase.open('GET /public/k/:token/cover/:index', { limit: 'none' }, async ({ db, params, http }) => {
  const index = found(/^\d{1,6}$/.exec(params.index)?.[0])
  const owner = await ownerOf(db, params.token, null)
  const picture = await publicPicture(db, owner, Number(index), http.req.query('v'))
  return servePictureById(db, picture, askedWidth(http.req.query('w')), 'public, max-age=300')
})
