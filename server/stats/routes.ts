import * as input from '@contract/requests/stats'
import { countFinished } from '../figures'
import { Routes } from '../http/routes'
import { compare } from './compare'
import { allTimeStats, monthStats, yearStats } from './periods'

export const stats = new Routes()

stats.reader('GET /stats/month', { query: input.monthStats }, ({ db, reader, query: { month, today, ...filter } }) =>
  monthStats(db, reader.id, month, today, filter))

stats.reader('GET /stats/year', { query: input.yearStats }, ({ db, reader, query: { year, today, ...filter } }) =>
  yearStats(db, reader.id, year, today, filter))

stats.reader('GET /stats/all', { query: input.figureFilter }, ({ db, reader, query }) =>
  allTimeStats(db, reader.id, query))

stats.reader('GET /stats/count', { query: input.figureFilter }, async ({ db, reader, query }) =>
  ({ books: await countFinished(db, { reader: reader.id }, query) }))

stats.reader('GET /stats/compare', { query: input.comparison }, ({ db, reader, query }) => compare(db, reader.id, query))
