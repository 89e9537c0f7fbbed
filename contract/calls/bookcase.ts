import type * as told from '../records'
import type * as input from '../requests/bookcase'
import type { In } from './types'

export interface BookcaseCalls {
  'GET /shelf/settings': { answer: told.ShelfSettings }
  'PATCH /shelf/settings': { body: In<typeof input.shelfChange>, answer: told.ShelfSettings }
  'GET /shelf/books': { query: In<typeof input.tabQuery>, answer: told.ShelfTabBooks }
  'PUT /shelf/place': { body: In<typeof input.placing>, answer: { layout: told.ShelfLayout } }

  'GET /shelves': { answer: told.CustomShelf[] }
  'POST /shelves': { body: In<typeof input.newShelf>, answer: told.CustomShelf }
  'PUT /shelves/:id/books': { body: In<typeof input.shelfContent>, answer: void }
  'DELETE /shelves/:id': { answer: void }

  'GET /privacy/shelves': { answer: told.ShelfPrivacy }
  'PUT /privacy/shelves': { body: In<typeof input.levelChange>, answer: told.ShelfPrivacy }

  'GET /share-link': { answer: told.ShelfShareLink }
  'POST /share-link': { answer: told.ShelfShareLink }
  'DELETE /share-link': { answer: told.ShelfShareLink }
  'GET /share-link/preview': { answer: told.PublicCase }
  'GET /k/:token': { answer: told.MemberCase }
  'GET /public/k/:token': { answer: told.PublicCase }
}
