import type { StampCollection } from '@contract/records'
import * as input from '@contract/requests/stamps'
import { Routes } from '../http/routes'
import { loadReadingDays } from '../streak'
import { chooseDayBook, loadStampDay, loadStampMonth } from './card'

export const stamps = new Routes()

stamps.reader('GET /stamps', { query: input.monthQuery }, ({ db, reader, query }) =>
  loadStampMonth(db, reader.id, query.month, query.today))

stamps.reader('GET /stamps/collection', {}, async ({ db, reader }): Promise<StampCollection> =>
  ({ style: (await loadReadingDays(db, reader.id)).style }))

stamps.reader('GET /stamps/:date', {}, ({ db, reader, params }) => loadStampDay(db, reader, params.date))

stamps.reader('PATCH /stamps/:date', { body: input.dayBook }, ({ db, reader, params, body }) =>
  chooseDayBook(db, reader, params.date, body.userBookId))
