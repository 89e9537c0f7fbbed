import type { Day } from '@contract/records'
import { dayKey } from '../dates/days'
import type { SessionTimerState } from './readingSession'

/** In milliseconds. */
export type TimeByDay = Record<Day, number>

/** A session's time so far, each stretch on the day that the clock told where it was read. */
export function timeByDay(state: SessionTimerState, now = Date.now()): TimeByDay {
  const { accumulatedMs, runningSince, pausedAt, startedAt } = state
  // An app from before has kept no days.
  const days = state.byDay ? { ...state.byDay } : { [dayKey(new Date(pausedAt ?? startedAt))]: accumulatedMs }
  for (let from = runningSince ?? now; from < now;) {
    const day = dayKey(new Date(from))
    const midnight = new Date(from).setHours(24, 0, 0, 0)
    days[day] = (days[day] ?? 0) + Math.min(now, midnight) - from
    from = midnight
  }
  return days
}

/** The days of a session in their order, up to the one on which it ends. */
export function sessionDays(state: SessionTimerState, now = Date.now()): { day: Day, ms: number }[] {
  const last = dayKey(new Date(state.stoppedAt ?? now))
  const days: TimeByDay = {}
  for (const [day, ms] of Object.entries(timeByDay(state, now))) {
    // Who has flown west may have tomorrow behind them.
    const date = day < last ? day : last
    days[date] = (days[date] ?? 0) + ms
  }
  return Object.entries(days).map(([day, ms]) => ({ day, ms })).filter(({ ms }) => ms > 0)
    .sort((a, b) => a.day < b.day ? -1 : 1)
}

/** What a session has brought to the day that it is now. */
export const sessionMsToday = (state: SessionTimerState, now = Date.now()): number =>
  sessionDays(state, now).find(({ day }) => day === dayKey(new Date(now)))?.ms ?? 0

/** The days of a session that took no longer than this. */
export function limitTimeByDay(days: { day: Day, ms: number }[], most: number): TimeByDay {
  let left = most
  return Object.fromEntries(days.map(({ day, ms }, index) => {
    const time = index === days.length - 1 ? left : Math.min(left, ms)
    left -= time
    return [day, time]
  }))
}
