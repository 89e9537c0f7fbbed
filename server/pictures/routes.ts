/*
 * Serves pictures by file name, with one address for each kind. The kind must match as well as the
 * name, so an avatar's file is not found under `/covers`.
 */
import { Routes } from '../http/routes'
import { parseWidth, servePicture } from './serve'

export const pictures = new Routes()

pictures.open('GET /covers/:file', { limit: 'none' }, ({ db, params, http }) =>
  servePicture(db, 'cover', params.file, parseWidth(http.req.query('w'))))

pictures.open('GET /cover-photos/:file', { limit: 'none' }, ({ db, params, http }) =>
  servePicture(db, 'photo', params.file, parseWidth(http.req.query('w'))))

// An avatar is stored in a single size, so there is no width to choose from the query.
pictures.open('GET /avatars/:file', { limit: 'none' }, ({ db, params }) => servePicture(db, 'avatar', params.file, 512))
