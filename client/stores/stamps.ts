import { defineStore } from 'pinia'
import type { Day, Id, Month } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { dayKey, monthKey } from '@/utils/dates/days'
import { bookRemoved, booksChanged, booksImported } from './events'
import { serverRecord, serverRecords } from './serverRecord'
import { retryOnce } from './withIdempotencyKey'

/** The stamp card, month by month. */
export const useStampsStore = defineStore('stamps', () => {
  const months = serverRecords((month: Month) => call('GET /stamps', { query: { month, today: dayKey() } }))
  const collection = serverRecord(() => call('GET /stamps/collection'))

  booksChanged.on(months.invalidate)
  bookRemoved.on(months.clear)
  booksImported.on(months.clear)

  const loadMonth = (month = monthKey(), force = false) => months.load(month, force)

  const day = (date: Day) => call('GET /stamps/:date', { params: { date } })

  /** Gives a day to one of its books. When only the card can't be loaded anew, the choice is saved all the same. */
  async function setDayBook(date: Day, userBookId: Id) {
    await retryOnce(() => call('PATCH /stamps/:date', { params: { date }, body: { userBookId } })).finally(months.invalidate)
    await loadMonth(date.slice(0, 7)).catch(ignoreApiError)
  }

  return {
    months: months.values, monthsFailed: months.failed, collection: collection.value,
    loadMonth, day, setDayBook, loadCollection: collection.load,
  }
})
