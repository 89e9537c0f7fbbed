import { daysInMonth, isMonth, pad, weekdayOf } from '@contract/days'
import type { Day, Month } from '@contract/records'

export { addDays, addMonths, mondayOnOrAfter } from '@contract/days'

/** The day that the reader's own calendar shows at a moment. */
export function dayKey(date = new Date()): Day {
  return `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
}

export const monthKey = (date = new Date()): Month => dayKey(date).slice(0, 7)

/** Then its year goes without saying. */
export const isInCurrentYear = (day: Day | Month): boolean => day.slice(0, 4) === dayKey().slice(0, 4)

/** The month that an address asks for; without one that stands in the calendar, this one. */
export const monthFromQuery = (value: unknown): Month => typeof value === 'string' && isMonth(value) ? value : monthKey()

/** Local midnight of a day, or of the first day of a month or year. */
export function parseDayKey(day: Day | Month): Date {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  return new Date(year, month - 1, date)
}

/** A month as six weeks from Monday on; null outside it. */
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
