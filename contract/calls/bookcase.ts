/*
 * Types the calls for the shelf and its layout, custom shelves, shelf privacy and the link that
 * shares a bookcase. Requests come from the bookcase schemas, answers from the shared records.
 */
import type * as records from '../records'
import type * as schemas from '../requests/bookcase'
import type { In } from './types'

/**
 * Getting, creating and deleting the share link all answer a `ShelfShareLink`, so the deletion
 * isn't `void` here. The preview has the same answer type as `/public/k/:token`, while `/k/:token`
 * answers a `MemberCase`.
 */
export interface BookcaseCalls {
  'GET /shelf/settings': { answer: records.ShelfSettings }
  'PATCH /shelf/settings': { body: In<typeof schemas.shelfChange>, answer: records.ShelfSettings }
  'GET /shelf/books': { query: In<typeof schemas.tabQuery>, answer: records.ShelfTabBooks }
  'PUT /shelf/place': { body: In<typeof schemas.placing>, answer: { layout: records.ShelfLayout } }

  'GET /shelves': { answer: records.CustomShelf[] }
  'POST /shelves': { body: In<typeof schemas.newShelf>, answer: records.CustomShelf }
  'PUT /shelves/:id/books': { body: In<typeof schemas.shelfContent>, answer: void }
  'DELETE /shelves/:id': { answer: void }

  'GET /privacy/shelves': { answer: records.ShelfPrivacy }
  'PUT /privacy/shelves': { body: In<typeof schemas.levelChange>, answer: records.ShelfPrivacy }

  'GET /share-link': { answer: records.ShelfShareLink }
  'POST /share-link': { answer: records.ShelfShareLink }
  'DELETE /share-link': { answer: records.ShelfShareLink }
  'GET /share-link/preview': { answer: records.PublicCase }
  'GET /k/:token': { answer: records.MemberCase }
  'GET /public/k/:token': { answer: records.PublicCase }
}
