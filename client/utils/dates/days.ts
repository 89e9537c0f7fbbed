import { daysInMonth, isMonth, pad, weekdayOf } from '@contract/days'
import type { Day, Month } from '@contract/records'

export { addDays, addMonths, mondayOnOrAfter } from '@contract/days'

/** Day of a date in the reader's time zone. */
export function dayKey(date = new Date()): Day {
  return `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
}

export const monthKey = (date = new Date()): Month => dayKey(date).slice(0, 7)

/** Whether the year can be left out of a date. */
export const isInCurrentYear = (day: Day | Month): boolean => day.slice(0, 4) === dayKey().slice(0, 4)

/** Month from a query, or the current one if it is missing or invalid. */
export const monthFromQuery = (value: unknown): Month => typeof value === 'string' && isMonth(value) ? value : monthKey()

/** Local midnight of a day, or of the first day of a month or year. */
export function parseDayKey(day: Day | Month): Date {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  return new Date(year, month - 1, date)
}

/** Returns six weeks of a calendar page, starting on Monday. Days outside the month are null. */
export function calendarCells(month: Month): (Day | null)[] {
  const offset = weekdayOf(`${month}-01`)
  const days = daysInMonth(month)
  return Array.from({ length: 42 }, (_, index) => {
    const day = index - offset + 1
    return day >= 1 && day <= days ? `${month}-${pad(day)}` : null
  })
}

export type PartOfDay = 'night' | 'morning' | 'afternoon' | 'evening'

const partsOfDay = ['night', 'morning', 'afternoon', 'evening'] as const

const quarterOfDay = (date: Date) => Math.floor(date.getHours() / 6)

export const partOfDay = (date = new Date()): PartOfDay => partsOfDay[quarterOfDay(date)] ?? 'evening'

export function msUntilNextPartOfDay(date = new Date()): number {
  return new Date(date).setHours((quarterOfDay(date) + 1) * 6, 0, 0, 0) - date.getTime()
}
