import { toRaw } from 'vue'
import { mondayOf, pad } from '@contract/days'
import type { Day, UserBook } from '@contract/records'
import { dayKey } from '../dates/days'

export const shelfPeriods = ['week', 'month', 'quarter', 'year', 'all'] as const
export type ShelfPeriod = typeof shelfPeriods[number]

type DatedBook = Pick<UserBook, 'status' | 'startedOn' | 'finishedOn' | 'createdAt' | 'updatedAt'>

/**
 * Returns the day by which a shelf sorts and filters a book, or null for a read book without a date. The default is for
 * custom shelves, which hold books of every status.
 */
export function shelfDateKey(book: DatedBook, tab: string): Day | null {
  const { status, startedOn, finishedOn, createdAt, updatedAt } = book
  const localDay = (instant: string) => dayKey(new Date(instant))
  switch (tab) {
    case 'read': return finishedOn
    case 'reading': return startedOn ?? localDay(createdAt)
    case 'tbr': return localDay(createdAt)
    case 'dnf': return localDay(updatedAt)
    default:
      if (finishedOn || status === 'read') return finishedOn
      return startedOn ?? localDay(createdAt)
  }
}

/** Returns the first day of the current period, or null for "all". */
export function periodStart(period: ShelfPeriod, now = new Date()): Day | null {
  const today = dayKey(now)
  const [year, month] = [today.slice(0, 4), now.getMonth()]
  const firstMonthOfQuarter = month - month % 3
  switch (period) {
    case 'week': return mondayOf(today)
    case 'month': return `${year}-${pad(month + 1)}-01`
    case 'quarter': return `${year}-${pad(firstMonthOfQuarter + 1)}-01`
    case 'year': return `${year}-01-01`
    case 'all': return null
  }
}

/** Keeps the books of the current period. Books without a date belong only to "all". */
export function filterByPeriod<Item extends DatedBook>(
  items: Item[], tab: string, period: ShelfPeriod, now = new Date(),
): Item[] {
  const start = periodStart(period, now)
  if (start === null) return items
  const isInPeriod = (item: Item) => (shelfDateKey(item, tab) ?? '') >= start
  // Reading the raw objects is much faster than tracking thousands of reactive ones.
  return items.filter(item => isInPeriod(toRaw(item)))
}
