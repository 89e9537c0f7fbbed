/*
 * Connects the home screen to HTTP: one route loads it, and two others read and replace the
 * reader's choice of books.
 */
import * as input from '@contract/requests/home'
import { Routes } from '../http/routes'
import { chooseHomeBooks, loadHome, loadHomeBooks } from './home'

export const homePage = new Routes()

homePage.reader('GET /home', { query: input.homeQuery }, ({ db, reader, query }) => loadHome(db, reader.id, query.date))

homePage.reader('GET /home/books', {}, ({ db, reader }) => loadHomeBooks(db, reader.id))

homePage.reader('PUT /home/books', { body: input.homeChoice }, ({ db, reader, body }) =>
  chooseHomeBooks(db, reader.id, body.chosen))
