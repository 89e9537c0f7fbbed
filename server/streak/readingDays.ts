import type { DayState, StampStyle, StreakKind, Threshold } from '@contract/keys'
import type { Day } from '@contract/records'
import { dayLength } from '../clock'

/** The rules for earning a stamp, in force from `day` on. */
export interface DayRule {
  day: Day
  threshold: Threshold
  dailyGoalMinutes: number
  freezes: boolean
}

/** A streak, from its first stamp to its last stamp or day off. Days are numbers, as below. */
interface Run {
  start: number
  end: number
  stampsBefore: number
}

const daysOffPerMonth = 2

// In memory, days are counted from 1970, so that the streaks of ten years are found within a millisecond.
const toDayNumber = (day: Day) => Date.parse(day) / dayLength
const toDay = (dayNumber: number): Day => new Date(dayNumber * dayLength).toISOString().slice(0, 10)
/** All days from Monday to Sunday have the same week number. The offset is 3 because 1970 began on a Thursday. */
const toWeekNumber = (dayNumber: number) => Math.floor((dayNumber + 3) / 7)

/** A reader's stamps, and what is calculated from them: days off, streaks and the state of each day. */
export class ReadingDays {
  private readonly stamps: number[]
  private readonly stamped: Set<number>
  private readonly daysOff = new Set<number>()
  private readonly runs: Run[] = []

  /** Stamps and rules must be sorted by day. */
  constructor(
    stamps: readonly Day[],
    private readonly rules: readonly DayRule[],
    readonly style: StampStyle = 'season',
  ) {
    this.stamps = stamps.map(toDayNumber)
    this.stamped = new Set(this.stamps)
    this.findRuns()
  }

  private findRuns() {
    const usedByMonth = new Map<string, number>()
    let run: Run | undefined
    this.stamps.forEach((stamp, index) => {
      const continuesRun = run?.end === stamp - 1
      if (!run || !continuesRun) this.runs.push(run = { start: stamp, end: stamp, stampsBefore: index })
      run.end = stamp
      while (!this.stamped.has(run.end + 1) && this.useDayOff(run.end + 1, usedByMonth)) run.end++
    })
  }

  private useDayOff(dayNumber: number, usedByMonth: Map<string, number>): boolean {
    const day = toDay(dayNumber)
    const month = day.slice(0, 7)
    const usedBefore = usedByMonth.get(month) ?? 0
    if (usedBefore === daysOffPerMonth || !this.ruleOn(day).freezes) return false
    usedByMonth.set(month, usedBefore + 1)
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
    const last = this.isStamped(today) ? toDayNumber(today) : toDayNumber(today) - 1
    const run = this.runs.findLast(run => run.start <= last)
    return run && run.end >= last ? this.countUpTo(last) - run.stampsBefore : 0
  }

  /** The most stamps in one streak. If two days are given, only stamps between them count. */
  longestStreak(from?: Day, to?: Day): number {
    return Math.max(0, ...this.stampsByRun(from, to).map(stamps => stamps.length))
  }

  /** The first day on which a streak reached this number of stamps. Only stamps between the two days count. */
  streakReachedOn(length: number, from: Day, to: Day): Day | null {
    const stamp = this.stampsByRun(from, to).find(stamps => stamps.length >= length)?.[length - 1]
    return stamp === undefined ? null : toDay(stamp)
  }

  private stampsByRun(from?: Day, to?: Day): number[][] {
    const first = from ? toDayNumber(from) : -Infinity
    const last = to ? toDayNumber(to) : Infinity
    return this.runs.map((run, index) => this.stamps
      .slice(run.stampsBefore, this.runs[index + 1]?.stampsBefore)
      .filter(stamp => stamp >= first && stamp <= last))
  }

  /** The number of weeks in a row with a stamp. Until this week has one, the weeks up to the last one count. */
  weekStreak(today: Day): number {
    const week = toWeekNumber(toDayNumber(today))
    const run = this.weekRuns(toDayNumber(today)).at(-1)
    return run && run.end >= week - 1 ? run.end - run.start + 1 : 0
  }

  /** The most weeks in a row with a stamp. If two days are given, only stamps between them count. */
  longestWeekStreak(from?: Day, to?: Day): number {
    const runs = this.weekRuns(to ? toDayNumber(to) : Infinity, from ? toDayNumber(from) : -Infinity)
    return Math.max(0, ...runs.map(run => run.end - run.start + 1))
  }

  private weekRuns(last: number, first = -Infinity): { start: number, end: number }[] {
    const runs: { start: number, end: number }[] = []
    for (const stamp of this.stamps) {
      if (stamp < first) continue
      if (stamp > last) break
      const week = toWeekNumber(stamp)
      const run = runs.at(-1)
      if (run && run.end >= week - 1) run.end = week
      else runs.push({ start: week, end: week })
    }
    return runs
  }

  /** The current streak in days or weeks, depending on the reader's setting. */
  streakOfKind(kind: StreakKind, today: Day): number {
    return kind === 'weekly' ? this.weekStreak(today) : this.streak(today)
  }

  longestStreakOfKind(kind: StreakKind, from?: Day, to?: Day): number {
    return kind === 'weekly' ? this.longestWeekStreak(from, to) : this.longestStreak(from, to)
  }
}
