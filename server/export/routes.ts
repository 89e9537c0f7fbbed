import { dataExport } from '@contract/requests/settings'
import { dayIn } from '../clock'
import { sendText } from '../http/answer'
import { Routes } from '../http/routes'
import { everything } from './everything'
import { exportTable } from './tables'

export const ownData = new Routes()

ownData.reader('GET /me/export', { query: dataExport }, async ({ db, reader, query, http }) => {
  const today = dayIn(reader.timeZone)
  const name = query.format === 'csv' ? `${query.set}.csv` : 'export.json'
  http.header('Content-Disposition', `attachment; filename="ruvo-${name}"`)
  return query.format === 'csv'
    ? sendText(http, await exportTable(db, reader.id, query.set, today), 'text/csv')
    : sendText(http, await everything(db, reader.id, today), 'application/json')
})
