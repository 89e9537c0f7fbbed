/*
 * Offers the reader's data as a download, either one set as CSV or everything as JSON.
 */
import { dataExport } from '@contract/requests/settings'
import { todayIn } from '../clock'
import { sendText } from '../http/response'
import { Routes } from '../http/routes'
import { exportCsv } from './exportCsv'
import { exportJson } from './exportJson'

export const personalData = new Routes()

personalData.reader('GET /me/export', { query: dataExport }, async ({ db, reader, query, http }) => {
  // Uses the reader's time zone, since the server's date may differ.
  const today = todayIn(reader.timeZone)
  // Gives `ruvo-books.csv` or `ruvo-export.json`, for example.
  const name = query.format === 'csv' ? `${query.set}.csv` : 'export.json'
  http.header('Content-Disposition', `attachment; filename="ruvo-${name}"`)
  return query.format === 'csv'
    ? sendText(http, await exportCsv(db, reader.id, query.set, today), 'text/csv')
    : sendText(http, await exportJson(db, reader.id, today), 'application/json')
})
