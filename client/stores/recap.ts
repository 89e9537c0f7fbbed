import { defineStore } from 'pinia'
import type { Day, RecapDay } from '@contract/records'
import { call } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { recapPeriodKey } from '@/utils/recaps/recap'
import { serverRecords } from './serverRecord'

/** Recaps of days, weeks and months. */
export const useRecapStore = defineStore('recap', () => {
  /** The `today` argument of the latest load. A page that stays open over midnight may pass the day before. */
  let lastToday: Day

  const recaps = serverRecords(async (period: string) => {
    const [from, date = from] = period.split('..') as [Day, Day?]
    const recap = await call('GET /recap', { query: { date, today: lastToday, from: from === date ? null : from } })
    // Older servers ignore `from` and return only the last day, which must not be shown as the whole period.
    if ((recap.from ?? recap.date) !== from) throw new Error('recap period not supported')
    return recap
  })

  /** Always requests the recap, because today's changes with every session. */
  function load(date: Day, today = dayKey(), from = date): Promise<RecapDay> {
    lastToday = today
    return recaps.refetch(recapPeriodKey(from, date))
  }

  return { days: recaps.values, load }
})
