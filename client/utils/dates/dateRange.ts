import type { Day } from '@contract/records'

export type RangeEnd = 'from' | 'to'

export interface DateRange {
  /** Empty until it is chosen, like `to`. */
  from: Day | ''
  to: Day | ''
  /** The end that the next pick sets. */
  active: RangeEnd
}

export function pickRangeDay({ from, to }: DateRange, end: RangeEnd, day: Day): DateRange {
  if (end === 'from') return { from: day, to: to < day ? '' : to, active: 'to' }
  const isBeforeStart = from && day < from
  return isBeforeStart ? { from: day, to, active: 'to' } : { from, to: day, active: 'to' }
}
