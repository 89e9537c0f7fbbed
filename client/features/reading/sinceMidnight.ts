import type { TodayStatus } from '@contract/records'
import { dayKey } from '@/utils/dates/days'

/** An evening may last into the next day, of which home hasn't heard yet, and can't without a connection. */
export function sinceMidnight(known?: TodayStatus): TodayStatus | undefined {
  if (!known || known.date >= dayKey()) return known
  return { ...known, date: dayKey(), minutes: 0, minutesLeft: known.goalMinutes, stamped: false }
}
