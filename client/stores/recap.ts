import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Day, RecapDay } from '@contract/records'
import { call } from '@/core/call'
import { answersInOrder } from '@/core/latest'
import { dayKey } from '@/utils/dates/days'
import { recapPeriodKey } from '@/utils/stamps/recap'
import { readerChanged } from './channel'

/** What was read in a day, a week or a month. */
export const useRecapStore = defineStore('recap', () => {
  const days = ref<Record<string, RecapDay>>({})
  /** One for each period: reading on changes the recap of today and asks for it again. */
  let orders: Record<string, ReturnType<typeof answersInOrder>> = {}

  readerChanged.on(() => {
    days.value = {}
    orders = {}
  })

  async function load(date: Day, today = dayKey(), from = date): Promise<RecapDay> {
    const key = recapPeriodKey(from, date)
    const isNews = (orders[key] ??= answersInOrder())()
    const recap = await call('GET /recap', { query: { date, today, from: from === date ? null : from } })
    // An older server answers for the last day alone, which must not pass for the whole period.
    if ((recap.from ?? recap.date) !== from) throw new Error('recap period not supported')
    if (isNews()) days.value[key] = recap
    return recap
  }

  return { days, load }
})
