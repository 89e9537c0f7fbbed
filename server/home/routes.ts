import * as input from '@contract/requests/home'
import { Routes } from '../http/routes'
import { chooseHomeBooks, home, homeChoice } from './home'

export const homePage = new Routes()

homePage.reader('GET /home', { query: input.homeQuery }, ({ db, reader, query }) => home(db, reader.id, query.date))

homePage.reader('GET /home/books', {}, ({ db, reader }) => homeChoice(db, reader.id))

homePage.reader('PUT /home/books', { body: input.homeChoice }, ({ db, reader, body }) =>
  chooseHomeBooks(db, reader.id, body.chosen))
