import type { Day, Month } from './records/values'

// Days are strings like YYYY-MM-DD, so they can be compared as strings. Calculations use midnights in UTC, which has no
// daylight saving time. "Today" always depends on the reader's time zone.

const msPerDay = 86_400_000

function utcMidnight(day: string): Date {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  const midnight = new Date(0)
  midnight.setUTCFullYear(year, month - 1, date)
  return midnight
}

const format = (date: Date): Day => date.toISOString().slice(0, 10)

/** Whether a text is a day that exists in the calendar. */
export function isDay(text: string): text is Day {
  return /^\d{4}-\d{2}-\d{2}$/.test(text) && !text.startsWith('0000') && format(utcMidnight(text)) === text
}

export function isMonth(text: string): text is Month {
  return isDay(`${text}-01`)
}

export function addDays(day: Day, count: number): Day {
  return format(new Date(utcMidnight(day).getTime() + count * msPerDay))
}

/** Returns a month even if it is called with a day. */
export function addMonths(month: Month | Day, count: number): Month {
  const date = utcMidnight(month.slice(0, 7))
  date.setUTCMonth(date.getUTCMonth() + count)
  return format(date).slice(0, 7)
}

/** Number of days from one day to another, 0 for the same day. */
export function daysBetween(from: Day, to: Day): number {
  return Math.round((utcMidnight(to).getTime() - utcMidnight(from).getTime()) / msPerDay)
}

/** Returns 0 for Monday to 6 for Sunday. */
export function weekdayOf(day: Day): number {
  return (utcMidnight(day).getUTCDay() + 6) % 7
}

export function mondayOf(day: Day): Day {
  return addDays(day, -weekdayOf(day))
}

export function mondayOnOrAfter(day: Day): Day {
  return addDays(day, (7 - weekdayOf(day)) % 7)
}

export function daysInMonth(month: Month): number {
  return daysBetween(`${month}-01`, `${addMonths(month, 1)}-01`)
}

export function daysInYear(year: number): number {
  return daysBetween(`${pad(year, 4)}-01-01`, `${pad(year + 1, 4)}-01-01`)
}

/** Returns 1 for the first of January. */
export function dayOfYear(day: Day): number {
  return daysBetween(`${day.slice(0, 4)}-01-01`, day) + 1
}

/** The ISO 8601 number of a week, which belongs to the year of its Thursday. */
export function weekNumber(day: Day): number {
  const thursday = addDays(mondayOf(day), 3)
  return Math.ceil(dayOfYear(thursday) / 7)
}

export function pad(value: number, length = 2): string {
  return String(value).padStart(length, '0')
}
