import type { Day } from './records/values'

/** The part of a session that was read on one day. */
export interface SessionDay {
  localDate: Day
  durationS: number
}

/** Day on which a session ended, and its total duration. */
export interface SessionTimes extends SessionDay {
  /** Parts that were read on earlier days. There are several if the session was paused for more than one night. */
  earlier?: SessionDay | SessionDay[]
}

const minSecondsPerDay = 60

/**
 * Splits a session into days, the latest first. A part of less than a minute counts for the neighbouring day, so that
 * finishing a page after midnight doesn't count as reading on another day.
 */
export function splitSessionByDay({ localDate, durationS, earlier = [] }: SessionTimes): [SessionDay, ...SessionDay[]] {
  const earlierDays = Array.isArray(earlier) ? earlier : [earlier]
  let remainingSeconds = durationS
  const days: SessionDay[] = []
  for (const earlierDay of earlierDays.filter(day => day.localDate < localDate)) {
    const seconds = Math.min(remainingSeconds, earlierDay.durationS)
    remainingSeconds -= seconds
    days.push({ ...earlierDay, durationS: seconds })
  }
  const lastDay = { localDate, durationS: remainingSeconds }
  return mergeShortDays([...days, lastDay]).reverse() as [SessionDay, ...SessionDay[]]
}

/** Adds each short day to the day before or, at the beginning, to the next day. */
function mergeShortDays(days: SessionDay[]): SessionDay[] {
  const isShort = (day: SessionDay) => day.durationS < minSecondsPerDay
  const mergedDays: SessionDay[] = []
  for (const day of days) {
    const previousDay = mergedDays.pop()
    if (!previousDay) {
      mergedDays.push(day)
      continue
    }
    const durationS = previousDay.durationS + day.durationS
    if (isShort(previousDay)) mergedDays.push({ localDate: day.localDate, durationS })
    else if (isShort(day)) mergedDays.push({ localDate: previousDay.localDate, durationS })
    else mergedDays.push(previousDay, day)
  }
  return mergedDays
}
