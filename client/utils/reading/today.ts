import { mondayOf } from '@contract/days'
import type { Day, DayStamp, HomeData, TodayStatus } from '@contract/records'
import type { SessionDay } from '@contract/sessionDays'
import { addDays, dayKey } from '../dates/days'

/** Starts an empty day if the date is later than the last loaded day, such as after midnight without a connection. */
export function rollOverToday(latestDay: TodayStatus, date = dayKey()): TodayStatus {
  if (latestDay.date >= date) return latestDay
  return { ...latestDay, date, minutes: 0, minutesLeft: latestDay.stampMinutes, stamped: false }
}

/** Adapts the last loaded home data to a later date. */
export function rollOverHome(home: HomeData, date: Day): HomeData {
  const today = rollOverToday(home.today, date)
  const isSameWeek = home.week.some(day => day.date === today.date)
  const isSameYear = home.today.date.slice(0, 4) === today.date.slice(0, 4)
  return {
    ...home,
    today,
    week: isSameWeek ? home.week : emptyWeek(today.date),
    ...(!isSameYear && { booksReadThisYear: 0, booksGoal: null }),
  }
}

const emptyWeek = (date: Day) => Array.from({ length: 7 }, (_, weekday): DayStamp =>
  ({ date: addDays(mondayOf(date), weekday), minutes: 0, state: 'none', kind: null }))

/** Adds minutes of reading to a day, with the stamp that they may earn. */
export function addMinutesRead(today: TodayStatus, minutes: number): TodayStatus {
  const minutesLeft = Math.max(0, today.minutesLeft - minutes)
  const stamped = today.stamped || minutesLeft === 0
  const hasNewStamp = stamped && !today.stamped
  const currentStreak = today.currentStreak + (hasNewStamp ? 1 : 0)
  return { ...today, minutes: today.minutes + minutes, minutesLeft, stamped, currentStreak }
}

/** Adds a session to the last loaded day, and returns the session's last day. `days` begins with the latest. */
export const addSessionDays = (latestDay: TodayStatus, days: readonly SessionDay[]): TodayStatus =>
  days.reduceRight((today, { localDate, durationS }) =>
    addMinutesRead(rollOverToday(today, localDate), Math.round(durationS / 60)), latestDay)
