/*
 * Registers the statistics endpoints, all of them GET requests made by a reader. Each names the
 * contract schema for its query and passes the reader's own id to a loader, so the query can't
 * select whose statistics are loaded.
 */
import * as input from '@contract/requests/stats'
import { countFinished } from '../figures'
import { Routes } from '../http/routes'
import { loadComparison } from './compare'
import { loadAllTimeStats, loadMonthStats, loadYearStats } from './periods'

export const stats = new Routes()

// Taking out `month` and `today` leaves exactly the figure filter in the rest.
stats.reader('GET /stats/month', { query: input.monthStats }, ({ db, reader, query: { month, today, ...filter } }) =>
  loadMonthStats(db, reader.id, month, today, filter))

stats.reader('GET /stats/year', { query: input.yearStats }, ({ db, reader, query: { year, today, ...filter } }) =>
  loadYearStats(db, reader.id, year, today, filter))

stats.reader('GET /stats/all', { query: input.figureFilter }, ({ db, reader, query }) =>
  loadAllTimeStats(db, reader.id, query))

stats.reader('GET /stats/count', { query: input.figureFilter }, async ({ db, reader, query }) =>
  ({ books: await countFinished(db, { reader: reader.id }, query) }))

stats.reader('GET /stats/compare', { query: input.comparison }, ({ db, reader, query }) => loadComparison(db, reader.id, query))
