import type { StampCollection } from '@contract/records'
import * as input from '@contract/requests/stamps'
import { readingDays } from '../days'
import { checked } from '../http/input'
import { Routes } from '../http/routes'
import { chooseDayBook, stampDay, stampMonth } from './card'
import { recap } from './recap'
import { saveTop5, top5 } from './top5'
import { yearReview } from './yearReview'

export const stamps = new Routes()

stamps.reader('GET /stamps', { query: input.monthQuery }, ({ db, reader, query }) =>
  stampMonth(db, reader.id, query.month, query.today))

stamps.reader('GET /stamps/collection', {}, async ({ db, reader }): Promise<StampCollection> =>
  ({ style: (await readingDays(db, reader.id)).style }))

stamps.reader('GET /stamps/:date', {}, ({ db, reader, params }) => stampDay(db, reader, params.date))

stamps.reader('PATCH /stamps/:date', { body: input.dayBook }, ({ db, reader, params, body }) =>
  chooseDayBook(db, reader, params.date, body.userBookId))

stamps.reader('GET /top5/:year', {}, ({ db, reader, params }) =>
  top5(db, reader.id, checked(input.year, params.year)))

stamps.reader('PUT /top5/:year', { body: input.top5 }, ({ db, reader, params, body }) =>
  saveTop5(db, reader.id, checked(input.year, params.year), body.userBookIds))

stamps.reader('GET /stats/year-review', { query: input.yearQuery }, ({ db, reader, query }) =>
  yearReview(db, reader, query.year))

stamps.reader('GET /recap', { query: input.recapQuery }, ({ db, reader, query }) => recap(db, reader.id, query))
