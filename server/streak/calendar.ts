/*
 * Combines a reader's stamps and rules with the reading of a period, to tell which days earn a
 * stamp and how each day looks. `loadCalendar` loads both as a snapshot, so stamps added later
 * need a new calendar. The summaries cover just the requested period, while `readingDays` holds
 * all of the reader's stamps and rules. `awardStamps` inserts what `daysMissingStamp` finds.
 */
import { addDays, daysBetween } from '@contract/days'
import type { Threshold } from '@contract/keys'
import type { Day, DayStamp, Id, TodayStatus } from '@contract/records'
import type { Db } from '../db'
import { stampDesign } from '../stamps/design'
import { loadDaySummaries, loadReadingDays, type DaySummary } from './facts'
import type { DayRule, ReadingDays } from './readingDays'

/** The minutes that earn a stamp. If one page is enough, so is one minute, since audiobooks have no pages. */
export const thresholdMinutes: Record<Exclude<Threshold, 'goal'>, number> = { page: 1, min10: 10, min20: 20 }

const minutesForStamp = ({ threshold, dailyGoalMinutes }: DayRule) =>
  threshold === 'goal' ? dailyGoalMinutes : thresholdMinutes[threshold]

/** The days of a period, with the reading and the stamp of each. */
export class Calendar {
  private readonly summaries: Map<Day, DaySummary>

  constructor(readonly readingDays: ReadingDays, summaries: DaySummary[]) {
    this.summaries = new Map(summaries.map(summary => [summary.day, summary]))
  }

  /**
   * A day outside the loaded period also looks like a day without reading, so ask only about days
   * within it.
   */
  summaryOn(day: Day): DaySummary {
    return this.summaries.get(day) ?? { day, minutes: 0, pages: 0, progressed: false, userBookId: null, genre: null }
  }

  /** The reading on all these days together. */
  get total(): { minutes: number, pages: number } {
    const summaries = [...this.summaries.values()]
    return {
      minutes: summaries.reduce((sum, { minutes }) => sum + minutes, 0),
      pages: summaries.reduce((sum, { pages }) => sum + pages, 0),
    }
  }

  /**
   * The goal is separate from the stamp: with a threshold of `min10`, a day can earn a stamp and
   * still miss a goal of 20 minutes.
   */
  goalMet(day: Day): boolean {
    return this.summaryOn(day).minutes >= this.readingDays.ruleOn(day).dailyGoalMinutes
  }

  earnsStamp(day: Day): boolean {
    const { minutes, progressed } = this.summaryOn(day)
    const rule = this.readingDays.ruleOn(day)
    // Under the `page` rule, progress is enough even if no minutes were logged.
    return minutes >= minutesForStamp(rule) || (rule.threshold === 'page' && progressed)
  }

  /** The days with enough reading for a stamp that don't have one yet. */
  get daysMissingStamp(): Day[] {
    return [...this.summaries.keys()].filter(day => this.earnsStamp(day) && !this.readingDays.isStamped(day))
  }

  status(day: Day): TodayStatus {
    const { minutes } = this.summaryOn(day)
    const rule = this.readingDays.ruleOn(day)
    const stamped = this.readingDays.isStamped(day)
    // Without a stamp, at least 1 minute is left: under `min10`, 4 minutes leave 6, but 12 leave 1
    // and not -2. A stamped day has 0 left, even if its minutes are below the threshold.
    return {
      date: day,
      minutes,
      goalMinutes: rule.dailyGoalMinutes,
      minutesLeft: stamped ? 0 : Math.max(1, minutesForStamp(rule) - minutes),
      stampMinutes: minutesForStamp(rule),
      stamped,
      currentStreak: this.readingDays.streak(day),
    }
  }

  dayStamp(day: Day, today: Day): DayStamp {
    const { minutes, genre } = this.summaryOn(day)
    const state = this.readingDays.stateOn(day, today)
    return { date: day, minutes, state, kind: stampDesign(state, day, genre, this.readingDays.style) }
  }

  dayStamps(from: Day, to: Day, today: Day): DayStamp[] {
    // Both ends are included, hence the + 1: 1 to 3 March gives 3 stamps.
    return Array.from({ length: daysBetween(from, to) + 1 }, (_, index) => this.dayStamp(addDays(from, index), today))
  }
}

export async function loadCalendar(db: Db, reader: Id, from: Day, to: Day = from): Promise<Calendar> {
  return new Calendar(await loadReadingDays(db, reader), await loadDaySummaries(db, reader, from, to))
}
