import type { Day } from '@contract/records'
import { dayKey } from '../dates/days'
import type { SessionTimerState } from './readingSession'

/** Reading time by day, in milliseconds. */
export type TimeByDay = Record<Day, number>

/** Returns a session's time by day, in the local time of the place where the reader was. */
export function timeByDay(state: SessionTimerState, now = Date.now()): TimeByDay {
  const { accumulatedMs, runningSince, pausedAt, startedAt } = state
  // Sessions that an older version of the app has stored lack `byDay`.
  const dayOfPause = dayKey(new Date(pausedAt ?? startedAt))
  const msByDay = state.byDay ? { ...state.byDay } : { [dayOfPause]: accumulatedMs }
  let from = runningSince ?? now
  while (from < now) {
    const day = dayKey(new Date(from))
    const midnight = new Date(from).setHours(24, 0, 0, 0)
    const to = Math.min(now, midnight)
    msByDay[day] = (msByDay[day] ?? 0) + to - from
    from = midnight
  }
  return msByDay
}

/** Lists the days of a session from the first to the last. */
export function sessionDays(state: SessionTimerState, now = Date.now()): { day: Day, ms: number }[] {
  const lastDay = dayKey(new Date(state.stoppedAt ?? now))
  const msByDay: TimeByDay = {}
  for (const [day, ms] of Object.entries(timeByDay(state, now))) {
    // After a flight west, a session may end on an earlier date than some of its reading. Count that on the end date.
    const wasBeforeFlightWest = day > lastDay
    const countedDay = wasBeforeFlightWest ? lastDay : day
    msByDay[countedDay] = (msByDay[countedDay] ?? 0) + ms
  }
  return Object.entries(msByDay)
    .map(([day, ms]) => ({ day, ms }))
    .filter(({ ms }) => ms > 0)
    .sort((a, b) => a.day < b.day ? -1 : 1)
}

/** Returns the part of a session that was read today. */
export const sessionMsToday = (state: SessionTimerState, now = Date.now()): number =>
  sessionDays(state, now).find(({ day }) => day === dayKey(new Date(now)))?.ms ?? 0

/** Distributes a total time over the days of a session, beginning with the first. The last day gets the rest. */
export function distributeTime(totalMs: number, days: { day: Day, ms: number }[]): TimeByDay {
  const earlierDays = days.slice(0, -1)
  const lastDay = days.at(-1)
  const msByDay: TimeByDay = {}
  let msLeft = totalMs
  for (const { day, ms } of earlierDays) {
    const countedMs = Math.min(msLeft, ms)
    msByDay[day] = countedMs
    msLeft -= countedMs
  }
  if (lastDay) msByDay[lastDay.day] = msLeft
  return msByDay
}
