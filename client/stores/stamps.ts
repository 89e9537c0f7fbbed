import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Day, Id, Month, StampCollection, StampDay, StampMonth } from '@contract/records'
import { apiRequest } from '@/core/api'
import { freshAnswers } from '@/core/latest'
import { dayKey, monthKey } from '@/utils/dates/days'
import { bookRemoved, booksChanged, booksImported, readerChanged } from './channel'

/** The stamp card, month by month. */
export const useStampsStore = defineStore('stamps', () => {
  const months = ref<Record<Month, StampMonth>>({})
  const collection = ref<StampCollection | null>(null)

  const { ask, outdate } = freshAnswers()
  booksChanged.on(outdate)
  /** Months that stay on show, but have changed since. */
  const changed = new Set<Month>()

  const emptyMonths = () => { months.value = {} }
  bookRemoved.on(emptyMonths)
  booksImported.on(emptyMonths)
  readerChanged.on(() => {
    emptyMonths()
    collection.value = null
  })

  async function loadMonth(month = monthKey(), force = false): Promise<StampMonth> {
    const known = months.value[month]
    if (known && !force && !changed.has(month)) return known

    const answer = await ask(() => apiRequest<StampMonth>(`/stamps?month=${month}&today=${dayKey()}`))
    changed.delete(month)
    return months.value[month] = answer
  }

  const day = (date: Day) => apiRequest<StampDay>(`/stamps/${date}`)

  /** Gives a day to one of its books. When only the card can't be loaded anew, the choice is saved all the same. */
  async function setDayBook(date: Day, userBookId: Id) {
    await apiRequest(`/stamps/${date}`, { method: 'PATCH', body: { userBookId } }).finally(outdate)
    const month = date.slice(0, 7)
    changed.add(month)
    await loadMonth(month).catch(() => {})
  }

  async function loadCollection(): Promise<StampCollection> {
    return collection.value = await apiRequest<StampCollection>('/stamps/collection')
  }

  return { months, collection, loadMonth, day, setDayBook, loadCollection }
})
