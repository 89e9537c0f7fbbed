import { day } from '@contract/requests/shared'
import { dayMs, utcDay } from '../clock'

/** The reader's date in a write request. It is at most a day from the server's UTC date, whatever the time zone. */
export const localDate = day.refine(text => Math.abs(Date.parse(text) - Date.parse(utcDay())) <= dayMs)

export { withToday } from '@contract/requests/shared'
