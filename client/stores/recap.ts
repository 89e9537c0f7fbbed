import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Day, RecapDay } from '@contract/records'
import { apiRequest } from '@/core/api'
import { dayKey } from '@/utils/dates'
import { recapPeriodKey } from '@/utils/recap'
import { readerChanged } from './channel'

/** What was read in a day, a week or a month. */
export const useRecapStore = defineStore('recap', () => {
  const days = ref<Record<string, RecapDay>>({})
  readerChanged.on(() => { days.value = {} })

  async function load(date: Day, today = dayKey(), from = date): Promise<RecapDay> {
    const period = from === date ? '' : `&from=${from}`
    const recap = await apiRequest<RecapDay>(`/recap?date=${date}&today=${today}${period}`)
    // An older server answers for the last day alone, which must not pass for the whole period.
    if ((recap.from ?? recap.date) !== from) throw new Error('recap period not supported')
    return days.value[recapPeriodKey(from, date)] = recap
  }

  return { days, load }
})
