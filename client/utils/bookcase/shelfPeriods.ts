import { toRaw } from 'vue'
import { mondayOf, pad } from '@contract/days'
import type { Day, UserBook } from '@contract/records'
import { dayKey } from '../dates/days'

export const shelfPeriods = ['week', 'month', 'quarter', 'year', 'all'] as const
export type ShelfPeriod = typeof shelfPeriods[number]

type DatedBook = Pick<UserBook, 'status' | 'startedOn' | 'finishedOn' | 'createdAt' | 'updatedAt'>

/**
 * The day by which a tab sorts and filters its books; null for a read one of which nobody knows when that was. An own
 * shelf holds books of every kind.
 */
export function shelfDateKey(book: DatedBook, tab: string): Day | null {
  const { status, startedOn, finishedOn, createdAt, updatedAt } = book
  const localDay = (instant: string) => dayKey(new Date(instant))
  switch (tab) {
    case 'read': return finishedOn
    case 'reading': return startedOn ?? localDay(createdAt)
    case 'tbr': return localDay(createdAt)
    case 'dnf': return localDay(updatedAt)
    default: return finishedOn ?? (status === 'read' ? null : startedOn ?? localDay(createdAt))
  }
}

/** The first day of the period that runs now; null when there is no beginning. */
export function periodStart(period: ShelfPeriod, now = new Date()): Day | null {
  const today = dayKey(now)
  const [year, month] = [today.slice(0, 4), now.getMonth()]
  switch (period) {
    case 'week': return mondayOf(today)
    case 'month': return `${year}-${pad(month + 1)}-01`
    case 'quarter': return `${year}-${pad(month - month % 3 + 1)}-01`
    case 'year': return `${year}-01-01`
    case 'all': return null
  }
}

/** A book without a day belongs to no period. */
export function filterByPeriod<Item extends DatedBook>(
  items: Item[], tab: string, period: ShelfPeriod, now = new Date(),
): Item[] {
  const start = periodStart(period, now)
  if (start === null) return items
  const isInPeriod = (item: Item) => (shelfDateKey(item, tab) ?? '') >= start
  // Thousands of books are quicker to read than to watch.
  return items.filter(item => isInPeriod(toRaw(item)))
}
