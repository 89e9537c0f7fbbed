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
  const days: SessionDay[] = []
  let remainingSeconds = durationS
  for (const day of [earlier].flat().filter(day => day.localDate < localDate)) {
    const seconds = Math.min(remainingSeconds, day.durationS)
    remainingSeconds -= seconds
    days.push({ ...day, durationS: seconds })
  }
  days.push({ localDate, durationS: remainingSeconds })

  let latest: SessionDay = { localDate, durationS: 0 }
  const earlierDays: SessionDay[] = []
  for (const day of days) {
    const isLatestLongEnough = latest.durationS >= minSecondsPerDay
    if (isLatestLongEnough && day.durationS >= minSecondsPerDay) {
      earlierDays.unshift(latest)
      latest = day
    } else {
      const { localDate } = isLatestLongEnough ? latest : day
      latest = { localDate, durationS: latest.durationS + day.durationS }
    }
  }
  return [latest, ...earlierDays]
}
