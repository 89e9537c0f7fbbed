import type { DayState, StampStyle, StreakKind, Threshold } from '@contract/keys'
import type { Day } from '@contract/records'
import { dayLength } from '../clock'

/** What made a day count, in force from `day` on. */
export interface DayRule {
  day: Day
  threshold: Threshold
  dailyGoalMinutes: number
  freezes: boolean
}

/** Days that hold together: from a stamp to the last stamp or free day before a day was missed. */
interface Run {
  start: number
  end: number
  /** How many stamps stand before it. */
  before: number
}

const freeDaysAMonth = 2

// Inside, a day is its number since 1970: ten years of stamps are walked through in a millisecond.
const toNumber = (day: Day) => Date.parse(day) / dayLength
const toDay = (number: number): Day => new Date(number * dayLength).toISOString().slice(0, 10)
/** Monday to Sunday share one number; 1970 began on a Thursday. */
const toWeek = (number: number) => Math.floor((number + 3) / 7)

/** A reader's stamps, and all that follows from them: free days, streaks, the state of every day. */
export class ReadingDays {
  private readonly stamps: number[]
  private readonly stamped: Set<number>
  private readonly freeDays = new Set<number>()
  private readonly runs: Run[] = []

  /** Stamps and rules come in the order of their days. */
  constructor(
    stamps: readonly Day[],
    private readonly rules: readonly DayRule[],
    readonly style: StampStyle = 'season',
  ) {
    this.stamps = stamps.map(toNumber)
    this.stamped = new Set(this.stamps)
    this.findRuns()
  }

  private findRuns() {
    const used = new Map<string, number>()
    let run: Run | undefined
    this.stamps.forEach((stamp, index) => {
      if (run?.end !== stamp - 1) this.runs.push(run = { start: stamp, end: stamp, before: index })
      run.end = stamp
      while (!this.stamped.has(run.end + 1) && this.useFreeDay(run.end + 1, used)) run.end++
    })
  }

  private useFreeDay(number: number, used: Map<string, number>): boolean {
    const day = toDay(number)
    const month = day.slice(0, 7)
    const usedBefore = used.get(month) ?? 0
    if (usedBefore === freeDaysAMonth || !this.ruleOn(day).freezes) return false
    used.set(month, usedBefore + 1)
    this.freeDays.add(number)
    return true
  }

  /** What was in force on a day. Every reader has a first rule before all days. */
  ruleOn(day: Day): DayRule {
    const rule = this.rules.findLast(rule => rule.day <= day)
    if (!rule) throw new Error('A reader without day rules.')
    return rule
  }

  isStamped(day: Day): boolean {
    return this.stamped.has(toNumber(day))
  }

  /** All days with a stamp and all free ones. */
  get stampsAndDaysOff(): Day[] {
    return [...this.stamps, ...this.freeDays].sort((a, b) => a - b).map(toDay)
  }

  /** A day uses its free day only once it is over. */
  stateOn(day: Day, today: Day): DayState {
    if (day > today) return 'future'
    if (this.isStamped(day)) return 'stamp'
    return day < today && this.freeDays.has(toNumber(day)) ? 'freeze' : 'none'
  }

  daysOffLeft(today: Day): number {
    const used = [...this.freeDays].map(toDay).filter(day => day < today && day.startsWith(today.slice(0, 7)))
    return freeDaysAMonth - used.length
  }

  private countUpTo(number: number): number {
    return this.stamps.findLastIndex(stamp => stamp <= number) + 1
  }

  countStamps(from: Day, to: Day): number {
    return Math.max(0, this.countUpTo(toNumber(to)) - this.countUpTo(toNumber(from) - 1))
  }

  /** Stamps in the run that reaches today, or yesterday while today can still earn its own. */
  streak(today: Day): number {
    const last = this.isStamped(today) ? toNumber(today) : toNumber(today) - 1
    const run = this.runs.findLast(run => run.start <= last)
    return run && run.end >= last ? this.countUpTo(last) - run.before : 0
  }

  /** The most stamps that one run has, or has between two days. */
  longestStreak(from?: Day, to?: Day): number {
    return Math.max(0, ...this.stampsByRun(from, to).map(stamps => stamps.length))
  }

  /** The first day between two days on which a streak that began there had so many stamps. */
  streakReachedOn(length: number, from: Day, to: Day): Day | null {
    const stamp = this.stampsByRun(from, to).find(stamps => stamps.length >= length)?.[length - 1]
    return stamp === undefined ? null : toDay(stamp)
  }

  private stampsByRun(from?: Day, to?: Day): number[][] {
    const first = from ? toNumber(from) : -Infinity
    const last = to ? toNumber(to) : Infinity
    return this.runs.map((run, index) => this.stamps
      .slice(run.before, this.runs[index + 1]?.before)
      .filter(stamp => stamp >= first && stamp <= last))
  }

  /** Weeks in a row with a stamp, up to this week or, while it has none yet, the last one. */
  weekStreak(today: Day): number {
    const week = toWeek(toNumber(today))
    const run = this.weekRuns(toNumber(today)).at(-1)
    return run && run.end >= week - 1 ? run.end - run.start + 1 : 0
  }

  /** The most weeks in a row that have a stamp, or have one between two days. */
  longestWeekStreak(from?: Day, to?: Day): number {
    const runs = this.weekRuns(to ? toNumber(to) : Infinity, from ? toNumber(from) : -Infinity)
    return Math.max(0, ...runs.map(run => run.end - run.start + 1))
  }

  private weekRuns(last: number, first = -Infinity): { start: number, end: number }[] {
    const runs: { start: number, end: number }[] = []
    for (const stamp of this.stamps) {
      if (stamp < first) continue
      if (stamp > last) break
      const week = toWeek(stamp)
      const run = runs.at(-1)
      if (run && run.end >= week - 1) run.end = week
      else runs.push({ start: week, end: week })
    }
    return runs
  }

  /** The streak as the reader wants it counted. */
  streakOfKind(kind: StreakKind, today: Day): number {
    return kind === 'weekly' ? this.weekStreak(today) : this.streak(today)
  }

  longestStreakOfKind(kind: StreakKind, from?: Day, to?: Day): number {
    return kind === 'weekly' ? this.longestWeekStreak(from, to) : this.longestStreak(from, to)
  }
}
