import { z } from 'zod'
import { day } from '@contract/requests/shared'
import { dayLength, now } from '../clock'

/** The reader's own day with a write: within a day of the server's, which covers every time zone. */
export const localDate = day.refine(text => Math.abs(Date.parse(text) - Date.parse(utcDay())) <= dayLength)

export const withToday = z.object({ today: day })

export function utcDay() {
  return now().toISOString().slice(0, 10)
}

/** The day it is in a time zone: for the few questions whose request carries none. */
export function dayIn(timeZone: string): string {
  return new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' }).format(now())
}
