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
  stampsBefore: number
}

const daysOffPerMonth = 2

// Inside, a day is its number since 1970: ten years of stamps are walked through in a millisecond.
const toDayNumber = (day: Day) => Date.parse(day) / dayLength
const toDay = (dayNumber: number): Day => new Date(dayNumber * dayLength).toISOString().slice(0, 10)
/** Monday to Sunday share one number; 1970 began on a Thursday. */
const toWeekNumber = (dayNumber: number) => Math.floor((dayNumber + 3) / 7)

/** A reader's stamps, and all that follows from them: free days, streaks, the state of every day. */
export class ReadingDays {
  private readonly stamps: number[]
  private readonly stamped: Set<number>
  private readonly daysOff = new Set<number>()
  private readonly runs: Run[] = []

  /** Stamps and rules come in the order of their days. */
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

  /** What was in force on a day. Every reader has a first rule before all days. */
  ruleOn(day: Day): DayRule {
    const rule = this.rules.findLast(rule => rule.day <= day)
    if (!rule) throw new Error('A reader without day rules.')
    return rule
  }

  isStamped(day: Day): boolean {
    return this.stamped.has(toDayNumber(day))
  }

  /** All days with a stamp and all free ones. */
  get stampsAndDaysOff(): Day[] {
    return [...this.stamps, ...this.daysOff].sort((a, b) => a - b).map(toDay)
  }

  /** A day uses its free day only once it is over. */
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

  /** Stamps in the run that reaches today, or yesterday while today can still earn its own. */
  streak(today: Day): number {
    const last = this.isStamped(today) ? toDayNumber(today) : toDayNumber(today) - 1
    const run = this.runs.findLast(run => run.start <= last)
    return run && run.end >= last ? this.countUpTo(last) - run.stampsBefore : 0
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
    const first = from ? toDayNumber(from) : -Infinity
    const last = to ? toDayNumber(to) : Infinity
    return this.runs.map((run, index) => this.stamps
      .slice(run.stampsBefore, this.runs[index + 1]?.stampsBefore)
      .filter(stamp => stamp >= first && stamp <= last))
  }

  /** Weeks in a row with a stamp, up to this week or, while it has none yet, the last one. */
  weekStreak(today: Day): number {
    const week = toWeekNumber(toDayNumber(today))
    const run = this.weekRuns(toDayNumber(today)).at(-1)
    return run && run.end >= week - 1 ? run.end - run.start + 1 : 0
  }

  /** The most weeks in a row that have a stamp, or have one between two days. */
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

  /** The streak as the reader wants it counted. */
  streakOfKind(kind: StreakKind, today: Day): number {
    return kind === 'weekly' ? this.weekStreak(today) : this.streak(today)
  }

  longestStreakOfKind(kind: StreakKind, from?: Day, to?: Day): number {
    return kind === 'weekly' ? this.longestWeekStreak(from, to) : this.longestStreak(from, to)
  }
}
