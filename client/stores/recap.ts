import { defineStore } from 'pinia'
import type { Day, RecapDay } from '@contract/records'
import { call } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { recapPeriodKey } from '@/utils/recaps/recap'
import { serverRecords } from './serverRecord'

/** What was read in a day, a week or a month. */
export const useRecapStore = defineStore('recap', () => {
  /** For whoever has asked last: a page that lies open over midnight may go on telling of its own day. */
  let lastToday: Day

  const recaps = serverRecords(async (period: string) => {
    const [from, date = from] = period.split('..') as [Day, Day?]
    const recap = await call('GET /recap', { query: { date, today: lastToday, from: from === date ? null : from } })
    // An older server answers for the last day alone, which must not pass for the whole period.
    if ((recap.from ?? recap.date) !== from) throw new Error('recap period not supported')
    return recap
  })

  /** Asks each time: reading on changes the recap of today. */
  function load(date: Day, today = dayKey(), from = date): Promise<RecapDay> {
    lastToday = today
    return recaps.load(recapPeriodKey(from, date), true)
  }

  return { days: recaps.values, load }
})
