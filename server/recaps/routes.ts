/*
 * Connects four routes to the loaders of the year review, the Top 5 and the recap. Query and body
 * are declared with schemas from the contract, while the year in a path is checked by `parseInput`
 * inside the handler, before the loader runs.
 */
import * as input from '@contract/requests/recaps'
import { year } from '@contract/requests/shared'
import { parseInput } from '../http/input'
import { Routes } from '../http/routes'
import { loadRecap } from './recap'
import { saveTop5, loadTop5 } from './top5'
import { loadYearReview } from './yearReview'

export const recaps = new Routes()

// Passes the whole reader instead of only the id, because the badges of the year depend on the
// reader's time zone.
recaps.reader('GET /stats/year-review', { query: input.yearReview }, ({ db, reader, query }) =>
  loadYearReview(db, reader, query.year))

recaps.reader('GET /top5/:year', {}, ({ db, reader, params }) =>
  loadTop5(db, reader.id, parseInput(year, params.year)))

recaps.reader('PUT /top5/:year', { body: input.top5 }, ({ db, reader, params, body }) =>
  saveTop5(db, reader.id, parseInput(year, params.year), body.userBookIds))

recaps.reader('GET /recap', { query: input.recap }, ({ db, reader, query }) => loadRecap(db, reader.id, query))
