import { day } from '@contract/requests/shared'
import { dayLength, utcDay } from '../clock'

/** The reader's own day with a write: within a day of the server's, which covers every time zone. */
export const localDate = day.refine(text => Math.abs(Date.parse(text) - Date.parse(utcDay())) <= dayLength)

export { withToday } from '@contract/requests/shared'
