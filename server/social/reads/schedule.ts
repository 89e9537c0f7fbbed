import { planWeeks } from '@contract/chapters'
import { addDays, daysBetween } from '@contract/days'
import type { Day, Id, ReadKind, ScheduleWeek } from '@contract/records'

// Rules for the schedule and progress of shared reads. They calculate with whole pages and chapters, since rounded
// fractions could put the target page outside the target chapter.

export interface SharedReadPlan {
  kind: ReadKind
  startsOn: Day
  chapterCount: number
  chaptersPerWeek: number
  /** Whether the read has a weekly schedule with targets. */
  paceEnabled: boolean
  lockChapters: boolean
}

/** A member's reading of the shared work. */
export interface Reading {
  id: Id
  page: number
  percent: number
  pages: number | null
  finished: boolean
  /** Whether the member finished it after the invitation, or after joining if that came first. */
  finishedSinceInvited: boolean
  finishedSinceJoined: boolean
  startedOn: Day | null
  finishedOn: Day | null
  newest: boolean
}

/**
 * Finds the reading that counts as a member's progress: the first one finished since joining, so that a later reread
 * doesn't undo it, or else the newest. A reading finished before the invitation doesn't count.
 */
export function findCountedReading<R extends Reading>(readings: readonly R[]): R | null {
  const [firstFinished] = readings.filter(reading => reading.finishedSinceJoined)
    .sort((a, b) => String(a.finishedOn).localeCompare(String(b.finishedOn)))
  if (firstFinished) return firstFinished
  const wasFinishedBefore = (reading: R) => reading.finished && !reading.finishedSinceInvited
  return readings.find(reading => reading.newest && !wasFinishedBefore(reading)) ?? null
}

export interface Progress { chapter: number, fraction: number, finished: boolean, finishedOn: Day | null }

export function progressOf(reading: Reading | null, chapterCount: number): Progress {
  if (!reading) return { chapter: 0, fraction: 0, finished: false, finishedOn: null }
  const { page, percent, pages, finished, finishedOn } = reading
  if (finished) return { chapter: chapterCount, fraction: 1, finished, finishedOn }
  const [position, length] = pages ? [page, pages] : [percent, 100]
  return {
    chapter: Math.min(chapterCount, Math.floor(position * chapterCount / length)),
    fraction: Math.min(1, position / length),
    finished,
    finishedOn: null,
  }
}

export const weeksOf = ({ chapterCount, chaptersPerWeek }: SharedReadPlan) => planWeeks(chapterCount, chaptersPerWeek)

/** Returns the number of the current week, 0 before the start of the schedule, or the last week after its end. */
export function weekOn(plan: SharedReadPlan, today: Day): number {
  if (today < plan.startsOn) return 0
  return Math.min(weeksOf(plan), Math.floor(daysBetween(plan.startsOn, today) / 7) + 1)
}

/** Returns the days left in the current week, including today, or null outside the schedule. */
export function daysLeftOn(plan: SharedReadPlan, today: Day): number | null {
  const daysPassed = daysBetween(plan.startsOn, today)
  const isRunning = daysPassed >= 0 && daysPassed < 7 * weeksOf(plan)
  return isRunning ? 7 - daysPassed % 7 : null
}

export function chaptersOfWeek(plan: SharedReadPlan, week: number): { from: number, to: number } {
  return { from: (week - 1) * plan.chaptersPerWeek + 1, to: Math.min(week * plan.chaptersPerWeek, plan.chapterCount) }
}

export interface Target { targetChapter: number | null, targetPage: number | null, targetFraction: number | null }

/** Returns the target for the end of the current week, or of week 1 before the start. `pages` is the book's length. */
export function targetOn(plan: SharedReadPlan, today: Day, pages: number | null): Target {
  if (!plan.paceEnabled) return { targetChapter: null, targetPage: null, targetFraction: null }
  const { to: targetChapter } = chaptersOfWeek(plan, Math.max(1, weekOn(plan, today)))
  return {
    targetChapter,
    targetPage: pages ? Math.ceil(pages * targetChapter / plan.chapterCount) : null,
    targetFraction: targetChapter / plan.chapterCount,
  }
}

export function timeline(plan: SharedReadPlan, today: Day, chapter: number): ScheduleWeek[] {
  if (!plan.paceEnabled) return []
  return Array.from({ length: weeksOf(plan) }, (_, index) => {
    const week = index + 1
    const startsOn = addDays(plan.startsOn, 7 * index)
    const { from, to } = chaptersOfWeek(plan, week)
    const state = weekState(startsOn, today, chapter >= to)
    return { week, state, daysLeft: state === 'current' ? daysLeftOn(plan, today) : null, startsOn, from, to }
  })
}

function weekState(startsOn: Day, today: Day, isRead: boolean): ScheduleWeek['state'] {
  if (today < startsOn) return 'future'
  if (today < addDays(startsOn, 7)) return 'current'
  return isRead ? 'done' : 'missed'
}

/** A conversation, which opens to members who have read up to `opensAtChapter`. */
export interface Topic { topic: number, opensAtChapter: number }

/** Returns a topic for each chapter, or for each week in a club. The general topic, 0, isn't included. */
export function topicsOf(plan: SharedReadPlan): Topic[] {
  const count = plan.kind === 'club' ? weeksOf(plan) : plan.chapterCount
  const openingChapter = (topic: number) => {
    if (plan.kind === 'club') return chaptersOfWeek(plan, topic).to
    return plan.lockChapters ? topic : 0
  }
  return Array.from({ length: count }, (_, index) => ({ topic: index + 1, opensAtChapter: openingChapter(index + 1) }))
}
