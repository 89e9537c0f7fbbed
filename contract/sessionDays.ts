import type { Day } from './records/values'

/** What was read of a session on one day. */
export interface SessionDay {
  localDate: Day
  durationS: number
}

/** A session as the device tells of it: the day on which it ended, and its whole length. */
export interface SessionTimes extends SessionDay {
  /** What of that was read on the day before. Who pauses it for more than one night has several such days. */
  earlier?: SessionDay | SessionDay[]
}

/** In seconds. */
const worthADay = 60

/**
 * Each day gets what was read on it, the latest first. What lasted less than a minute stays with the day beside it: for
 * the last words of a page nobody has read on another day.
 */
export function splitSessionByDay({ localDate, durationS, earlier = [] }: SessionTimes): [SessionDay, ...SessionDay[]] {
  let left = durationS
  const take = (day: SessionDay): SessionDay => {
    const time = Math.min(left, day.durationS)
    left -= time
    return { ...day, durationS: time }
  }
  const before = [earlier].flat().filter(day => day.localDate < localDate).map(take)
  const allDays = [...before, { localDate, durationS: left }]
  return allDays.reduce<[SessionDay, ...SessionDay[]]>(([latest, ...others], day) => {
    if (Math.min(latest.durationS, day.durationS) >= worthADay) return [day, latest, ...others]
    const { localDate } = latest.durationS < worthADay ? day : latest
    return [{ localDate, durationS: latest.durationS + day.durationS }, ...others]
  }, [{ localDate, durationS: 0 }])
}
