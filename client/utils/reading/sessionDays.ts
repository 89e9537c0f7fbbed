import type { Day } from '@contract/records'
import { dayKey } from '../dates/days'
import type { SessionTimerState } from './readingSession'

/** In milliseconds. */
export type TimeByDay = Record<Day, number>

/** A session's time so far, each stretch on the day that the clock told where it was read. */
export function timeByDay(state: SessionTimerState, now = Date.now()): TimeByDay {
  const { accumulatedMs, runningSince, pausedAt, startedAt } = state
  // An app from before has kept no days.
  const msByDay = state.byDay ? { ...state.byDay } : { [dayKey(new Date(pausedAt ?? startedAt))]: accumulatedMs }
  let from = runningSince ?? now
  while (from < now) {
    const day = dayKey(new Date(from))
    const midnight = new Date(from).setHours(24, 0, 0, 0)
    msByDay[day] = (msByDay[day] ?? 0) + Math.min(now, midnight) - from
    from = midnight
  }
  return msByDay
}

/** The days of a session in their order, up to the one on which it ends. */
export function sessionDays(state: SessionTimerState, now = Date.now()): { day: Day, ms: number }[] {
  const lastDay = dayKey(new Date(state.stoppedAt ?? now))
  const msByDay: TimeByDay = {}
  for (const [day, ms] of Object.entries(timeByDay(state, now))) {
    // Who has flown west may have tomorrow behind them.
    const date = day < lastDay ? day : lastDay
    msByDay[date] = (msByDay[date] ?? 0) + ms
  }
  return Object.entries(msByDay).map(([day, ms]) => ({ day, ms })).filter(({ ms }) => ms > 0)
    .sort((a, b) => a.day < b.day ? -1 : 1)
}

/** What a session has brought to the day that it is now. */
export const sessionMsToday = (state: SessionTimerState, now = Date.now()): number =>
  sessionDays(state, now).find(({ day }) => day === dayKey(new Date(now)))?.ms ?? 0

/** The days of a session that took no longer than this. */
export function limitTimeByDay(days: { day: Day, ms: number }[], totalMs: number): TimeByDay {
  let msLeft = totalMs
  return Object.fromEntries(days.map(({ day, ms }, index) => {
    const isLastDay = index === days.length - 1
    const msOfDay = isLastDay ? msLeft : Math.min(msLeft, ms)
    msLeft -= msOfDay
    return [day, msOfDay]
  }))
}
