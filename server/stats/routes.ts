import * as input from '@contract/requests/stats'
import { countFinished } from '../figures'
import { checked } from '../http/input'
import { Routes } from '../http/routes'
import { recap } from '../recaps/recap'
import { saveTop5, top5 } from '../recaps/top5'
import { yearReview } from '../recaps/yearReview'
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

stats.reader('GET /stats/year-review', { query: input.yearReview }, ({ db, reader, query }) =>
  yearReview(db, reader, query.year))

stats.reader('GET /top5/:year', {}, ({ db, reader, params }) =>
  top5(db, reader.id, checked(input.year, params.year)))

stats.reader('PUT /top5/:year', { body: input.top5 }, ({ db, reader, params, body }) =>
  saveTop5(db, reader.id, checked(input.year, params.year), body.userBookIds))

stats.reader('GET /recap', { query: input.recap }, ({ db, reader, query }) => recap(db, reader.id, query))
