import type { TodayStatus } from '@contract/records'
import { dayKey } from '../dates/days'

/** An evening may last into the next day, of which home hasn't heard yet, and can't without a connection. */
export function sinceMidnight(known: TodayStatus): TodayStatus {
  if (known.date >= dayKey()) return known
  return { ...known, date: dayKey(), minutes: 0, minutesLeft: known.goalMinutes, stamped: false }
}

/** A day with some more minutes of reading. */
export function withMinutes(today: TodayStatus, minutes: number): TodayStatus {
  const minutesLeft = Math.max(0, today.minutesLeft - minutes)
  const stamped = today.stamped || minutesLeft === 0
  const currentStreak = today.currentStreak + (stamped && !today.stamped ? 1 : 0)
  return { ...today, minutes: today.minutes + minutes, minutesLeft, stamped, currentStreak }
}
