import { mondayOf } from '@contract/days'
import type { Day, DayStamp, HomeData, TodayStatus } from '@contract/records'
import type { SessionDay } from '@contract/sessionDays'
import { addDays, dayKey } from '../dates/days'

/** An evening may last into the next day, of which home hasn't heard yet, and can't without a connection. */
export function rollOverToday(known: TodayStatus, date = dayKey()): TodayStatus {
  if (known.date >= date) return known
  return { ...known, date, minutes: 0, minutesLeft: known.stampMinutes, stamped: false }
}

/** Home as it was last told, on the day that it is now. */
export function rollOverHome(known: HomeData, date: Day): HomeData {
  const today = rollOverToday(known.today, date)
  const isSameWeek = known.week.some(day => day.date === today.date)
  const isSameYear = known.today.date.slice(0, 4) === today.date.slice(0, 4)
  return {
    ...known,
    today,
    week: isSameWeek ? known.week : emptyWeek(today.date),
    ...(!isSameYear && { booksReadThisYear: 0, booksGoal: null }),
  }
}

const emptyWeek = (date: Day) => Array.from({ length: 7 }, (_, weekday): DayStamp =>
  ({ date: addDays(mondayOf(date), weekday), minutes: 0, state: 'none', kind: null }))

/** A day with some more minutes of reading. */
export function addMinutesRead(today: TodayStatus, minutes: number): TodayStatus {
  const minutesLeft = Math.max(0, today.minutesLeft - minutes)
  const stamped = today.stamped || minutesLeft === 0
  const currentStreak = today.currentStreak + (stamped && !today.stamped ? 1 : 0)
  return { ...today, minutes: today.minutes + minutes, minutesLeft, stamped, currentStreak }
}

/** The last day of a session, with what was read of it then and on the days before. The latest comes first. */
export const addSessionDays = (known: TodayStatus, days: readonly SessionDay[]): TodayStatus =>
  days.reduceRight((today, { localDate, durationS }) =>
    addMinutesRead(rollOverToday(today, localDate), Math.round(durationS / 60)), known)
