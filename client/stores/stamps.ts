import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Day, Id, Month, StampCollection, StampDay, StampMonth } from '@contract/records'
import { apiRequest } from '@/core/api'
import { latestCall } from '@/core/latest'
import { dayKey, monthKey } from '@/utils/dates'
import { bookRemoved, readerChanged } from './channel'

/** The stamp card, month by month. */
export const useStampsStore = defineStore('stamps', () => {
  const months = ref<Record<Month, StampMonth>>({})
  const collection = ref<StampCollection | null>(null)

  /** Only the newest load of a month may fill it: an older one may not know of the latest choice. */
  const turns: Record<Month, ReturnType<typeof latestCall>> = {}
  /** Months that stay on show, but have changed since. */
  const outdated = new Set<Month>()

  const emptyMonths = () => { months.value = {} }
  bookRemoved.on(emptyMonths)
  readerChanged.on(() => {
    emptyMonths()
    collection.value = null
  })

  async function loadMonth(month = monthKey(), force = false): Promise<StampMonth> {
    const known = months.value[month]
    if (known && !force && !outdated.has(month)) return known

    const isNewest = (turns[month] ??= latestCall())()
    const answer = await apiRequest<StampMonth>(`/stamps?month=${month}&today=${dayKey()}`)
    if (isNewest()) {
      months.value[month] = answer
      outdated.delete(month)
    }
    return answer
  }

  const day = (date: Day) => apiRequest<StampDay>(`/stamps/${date}`)

  /** Gives a day to one of its books. When only the card can't be loaded anew, the choice is saved all the same. */
  async function setDayBook(date: Day, userBookId: Id) {
    await apiRequest(`/stamps/${date}`, { method: 'PATCH', body: { userBookId } })
    const month = date.slice(0, 7)
    outdated.add(month)
    await loadMonth(month).catch(() => {})
  }

  async function loadCollection(): Promise<StampCollection> {
    return collection.value = await apiRequest<StampCollection>('/stamps/collection')
  }

  return { months, collection, loadMonth, day, setDayBook, loadCollection }
})
