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

/** In seconds. */
const worthADay = 60

/**
 * Splits a session into days, the latest first. A part of less than a minute counts for the neighbouring day, so that
 * finishing a page after midnight doesn't count as reading on another day.
 */
export function splitSessionByDay({ localDate, durationS, earlier = [] }: SessionTimes): [SessionDay, ...SessionDay[]] {
  let left = durationS
  const takeTimeOf = (day: SessionDay): SessionDay => {
    const time = Math.min(left, day.durationS)
    left -= time
    return { ...day, durationS: time }
  }
  const before = [earlier].flat().filter(day => day.localDate < localDate).map(takeTimeOf)
  const allDays = [...before, { localDate, durationS: left }]
  return allDays.reduce<[SessionDay, ...SessionDay[]]>(([latest, ...others], day) => {
    if (Math.min(latest.durationS, day.durationS) >= worthADay) return [day, latest, ...others]
    const { localDate } = latest.durationS < worthADay ? day : latest
    return [{ localDate, durationS: latest.durationS + day.durationS }, ...others]
  }, [{ localDate, durationS: 0 }])
}
