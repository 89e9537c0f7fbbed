import type { DayState, StampStyle, StreakKind, Threshold } from '@contract/keys'
import type { Day } from '@contract/records'
import { dayMs } from '../clock'

/** The rules for earning a stamp, in force from `day` on. */
export interface DayRule {
  day: Day
  threshold: Threshold
  dailyGoalMinutes: number
  freezes: boolean
}

/** A streak, from its first stamp to its last stamp or day off. Days are numbers, as below. */
interface Streak {
  start: number
  end: number
  stampsBefore: number
}

const daysOffPerMonth = 2

// In memory, days are counted from 1970, so that the streaks of ten years are found within a millisecond.
const toDayNumber = (day: Day) => Date.parse(day) / dayMs
const toDay = (dayNumber: number): Day => new Date(dayNumber * dayMs).toISOString().slice(0, 10)
/** All days from Monday to Sunday have the same week number. The offset is 3 because 1970 began on a Thursday. */
const toWeekNumber = (dayNumber: number) => Math.floor((dayNumber + 3) / 7)

/** A reader's stamps, and what is calculated from them: days off, streaks and the state of each day. */
export class ReadingDays {
  private readonly stamps: number[]
  private readonly stamped: Set<number>
  private readonly daysOff = new Set<number>()
  private readonly streaks: Streak[] = []

  /** Stamps and rules must be sorted by day. */
  constructor(
    stamps: readonly Day[],
    private readonly rules: readonly DayRule[],
    readonly style: StampStyle = 'season',
  ) {
    this.stamps = stamps.map(toDayNumber)
    this.stamped = new Set(this.stamps)
    this.findStreaks()
  }

  private findStreaks() {
    const daysOffByMonth = new Map<string, number>()
    this.stamps.forEach((stamp, index) => {
      let streak = this.streaks.at(-1)
      if (streak?.end !== stamp - 1) {
        streak = { start: stamp, end: stamp, stampsBefore: index }
        this.streaks.push(streak)
      }
      streak.end = stamp
      while (!this.stamped.has(streak.end + 1) && this.useDayOff(streak.end + 1, daysOffByMonth)) streak.end++
    })
  }

  private useDayOff(dayNumber: number, daysOffByMonth: Map<string, number>): boolean {
    const day = toDay(dayNumber)
    const month = day.slice(0, 7)
    const usedBefore = daysOffByMonth.get(month) ?? 0
    if (usedBefore === daysOffPerMonth || !this.ruleOn(day).freezes) return false
    daysOffByMonth.set(month, usedBefore + 1)
    this.daysOff.add(dayNumber)
    return true
  }

  /** The rules in force on a day. The first rules of a reader are older than all their days. */
  ruleOn(day: Day): DayRule {
    const rule = this.rules.findLast(rule => rule.day <= day)
    if (!rule) throw new Error('A reader without day rules.')
    return rule
  }

  isStamped(day: Day): boolean {
    return this.stamped.has(toDayNumber(day))
  }

  /** All days with a stamp and all days off, sorted. */
  get stampsAndDaysOff(): Day[] {
    return [...this.stamps, ...this.daysOff].sort((a, b) => a - b).map(toDay)
  }

  /** The state that a day has as seen on `today`. A day without a stamp can become a day off only once it is over. */
  stateOn(day: Day, today: Day): DayState {
    if (day > today) return 'future'
    if (this.isStamped(day)) return 'stamp'
    return day < today && this.daysOff.has(toDayNumber(day)) ? 'freeze' : 'none'
  }

  daysOffLeft(today: Day): number {
    const used = [...this.daysOff].map(toDay).filter(day => day < today && day.startsWith(today.slice(0, 7)))
    return daysOffPerMonth - used.length
  }

  private countUpTo(dayNumber: number): number {
    return this.stamps.findLastIndex(stamp => stamp <= dayNumber) + 1
  }

  countStamps(from: Day, to: Day): number {
    return Math.max(0, this.countUpTo(toDayNumber(to)) - this.countUpTo(toDayNumber(from) - 1))
  }

  /** The number of stamps in the current streak. Until today has earned its stamp, the streak of yesterday counts. */
  streak(today: Day): number {
    const lastDay = this.isStamped(today) ? toDayNumber(today) : toDayNumber(today) - 1
    const lastStreak = this.streaks.findLast(({ start }) => start <= lastDay)
    return lastStreak && lastStreak.end >= lastDay ? this.countUpTo(lastDay) - lastStreak.stampsBefore : 0
  }

  /** The most stamps in one streak. If two days are given, only stamps between them count. */
  longestStreak(from?: Day, to?: Day): number {
    return Math.max(0, ...this.stampsByStreak(from, to).map(stamps => stamps.length))
  }

  /** The first day on which a streak reached this number of stamps. Only stamps between the two days count. */
  streakReachedOn(length: number, from: Day, to: Day): Day | null {
    const stamp = this.stampsByStreak(from, to).find(stamps => stamps.length >= length)?.[length - 1]
    return stamp === undefined ? null : toDay(stamp)
  }

  private stampsByStreak(from?: Day, to?: Day): number[][] {
    const firstDay = from ? toDayNumber(from) : -Infinity
    const lastDay = to ? toDayNumber(to) : Infinity
    return this.streaks.map(({ stampsBefore }, index) => {
      const stampsOfStreak = this.stamps.slice(stampsBefore, this.streaks[index + 1]?.stampsBefore)
      return stampsOfStreak.filter(stamp => stamp >= firstDay && stamp <= lastDay)
    })
  }

  /** The number of weeks in a row with a stamp. Until this week has one, the weeks up to the last one count. */
  weekStreak(today: Day): number {
    const week = toWeekNumber(toDayNumber(today))
    const lastStreak = this.weekStreaks(toDayNumber(today)).at(-1)
    return lastStreak && lastStreak.end >= week - 1 ? lastStreak.end - lastStreak.start + 1 : 0
  }

  /** The most weeks in a row with a stamp. If two days are given, only stamps between them count. */
  longestWeekStreak(from?: Day, to?: Day): number {
    const firstDay = from ? toDayNumber(from) : -Infinity
    const lastDay = to ? toDayNumber(to) : Infinity
    return Math.max(0, ...this.weekStreaks(lastDay, firstDay).map(({ start, end }) => end - start + 1))
  }

  private weekStreaks(lastDay: number, firstDay = -Infinity): { start: number, end: number }[] {
    const streaks: { start: number, end: number }[] = []
    for (const stamp of this.stamps) {
      if (stamp < firstDay) continue
      if (stamp > lastDay) break
      const week = toWeekNumber(stamp)
      const lastStreak = streaks.at(-1)
      if (lastStreak && lastStreak.end >= week - 1) lastStreak.end = week
      else streaks.push({ start: week, end: week })
    }
    return streaks
  }

  /** The current streak in days or weeks, depending on the reader's setting. */
  streakOfKind(kind: StreakKind, today: Day): number {
    return kind === 'weekly' ? this.weekStreak(today) : this.streak(today)
  }

  longestStreakOfKind(kind: StreakKind, from?: Day, to?: Day): number {
    return kind === 'weekly' ? this.longestWeekStreak(from, to) : this.longestStreak(from, to)
  }
}
