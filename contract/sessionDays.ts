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
  let remainingSeconds = durationS
  const days: SessionDay[] = []
  for (const earlierDay of [earlier].flat().filter(day => day.localDate < localDate)) {
    const seconds = Math.min(remainingSeconds, earlierDay.durationS)
    remainingSeconds -= seconds
    days.push({ ...earlierDay, durationS: seconds })
  }
  return mergeShortDays([...days, { localDate, durationS: remainingSeconds }])
}

/** Adds each short day to the day before or, at the beginning, to the next day. Returns the latest day first. */
function mergeShortDays(days: SessionDay[]): [SessionDay, ...SessionDay[]] {
  const isShort = (day: SessionDay) => day.durationS < minSecondsPerDay
  const earlierDays: SessionDay[] = []
  let latestDay: SessionDay = { localDate: '', durationS: 0 } // The first day replaces this empty one.
  for (const day of days) {
    const durationS = latestDay.durationS + day.durationS
    if (isShort(latestDay)) {
      latestDay = { localDate: day.localDate, durationS }
    } else if (isShort(day)) {
      latestDay = { localDate: latestDay.localDate, durationS }
    } else {
      earlierDays.unshift(latestDay)
      latestDay = day
    }
  }
  return [latestDay, ...earlierDays]
}
