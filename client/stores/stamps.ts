/*
 * Loads stamp cards one month at a time, keeps them for repeated views and saves which book a day
 * shows. Changes elsewhere arrive as events that either mark the months as stale or drop them.
 */
import { defineStore } from 'pinia'
import type { Day, Id, Month } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { dayKey, monthKey } from '@/utils/dates/days'
import { bookRemoved, booksChanged, booksImported } from './events'
import { serverRecord, serverRecords } from './serverRecord'
import { retryOnce } from './withIdempotencyKey'

/** Stamp cards by month, and the stamp collection. */
export const useStampsStore = defineStore('stamps', () => {
  const months = serverRecords((month: Month) => call('GET /stamps', { query: { month, today: dayKey() } }))
  const collection = serverRecord(() => call('GET /stamps/collection'))

  // Invalidated months stay visible until the next load replaces them, whereas cleared ones
  // disappear at once, so a removed book can't linger on a card.
  booksChanged.on(months.invalidate)
  bookRemoved.on(months.clear)
  booksImported.on(months.clear)

  const loadMonth = (month = monthKey(), force = false) => months.load(month, force)

  const day = (date: Day) => call('GET /stamps/:date', { params: { date } })

  /** Chooses the book that a day's stamp shows. Resolves even if the card can't be reloaded afterwards. */
  async function setDayBook(date: Day, userBookId: Id) {
    // Months become stale even on failure, because a request whose response got lost may still
    // have been saved.
    await retryOnce(() => call('PATCH /stamps/:date', { params: { date }, body: { userBookId } })).finally(months.invalidate)
    // The month is the start of the date: '2025-03-07' gives '2025-03'.
    await loadMonth(date.slice(0, 7)).catch(ignoreApiError)
  }

  return {
    months: months.values, monthsFailed: months.failed, collection: collection.value,
    loadMonth, day, setDayBook, loadCollection: collection.load,
  }
})
