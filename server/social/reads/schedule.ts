import { planWeeks } from '@contract/chapters'
import { addDays, daysBetween } from '@contract/days'
import type { Day, Id, ReadKind, ScheduleWeek } from '@contract/records'

// The rules of reading together, over plain facts: whole numbers only, so that the page that is asked for always lies
// in the chapter that is asked for.

export interface SharedReadPlan {
  kind: ReadKind
  startsOn: Day
  chapterCount: number
  chaptersPerWeek: number
  /** Without a pace everybody reads freely: no weeks, no target. */
  paceEnabled: boolean
  lockChapters: boolean
}

/** One reading of the work by a member. */
export interface Reading {
  id: Id
  page: number
  percent: number
  pages: number | null
  finished: boolean
  /** Finished since the member was invited or joined, and since joining. */
  finishedSinceInvited: boolean
  finishedSinceJoined: boolean
  startedOn: Day | null
  finishedOn: Day | null
  newest: boolean
}

/**
 * The reading that counts for a member: the first one finished since joining, so that a later re-reading undoes
 * nothing, else the newest. One that was finished before the invitation counts for nothing until the member begins
 * anew.
 */
export function findCountedReading<R extends Reading>(readings: readonly R[]): R | null {
  const [firstFinished] = readings.filter(reading => reading.finishedSinceJoined)
    .sort((a, b) => String(a.finishedOn).localeCompare(String(b.finishedOn)))
  if (firstFinished) return firstFinished
  const wasFinishedBefore = (reading: R) => reading.finished && !reading.finishedSinceInvited
  return readings.find(reading => reading.newest && !wasFinishedBefore(reading)) ?? null
}

export interface Progress {
  chapter: number
  fraction: number
  finished: boolean
  finishedOn: Day | null
}

export function progressOf(reading: Reading | null, chapterCount: number): Progress {
  if (!reading) return { chapter: 0, fraction: 0, finished: false, finishedOn: null }
  const { page, percent, pages, finished, finishedOn } = reading
  if (finished) return { chapter: chapterCount, fraction: 1, finished, finishedOn }
  const [position, end] = pages ? [page, pages] : [percent, 100]
  return {
    chapter: Math.min(chapterCount, Math.floor(position * chapterCount / end)),
    fraction: Math.min(1, position / end),
    finished,
    finishedOn: null,
  }
}

export const weeksOf = ({ chapterCount, chaptersPerWeek }: SharedReadPlan) => planWeeks(chapterCount, chaptersPerWeek)

/** From 1; 0 before the start. After the schedule it stays at the last week. */
export function weekOn(plan: SharedReadPlan, today: Day): number {
  if (today < plan.startsOn) return 0
  return Math.min(weeksOf(plan), Math.floor(daysBetween(plan.startsOn, today) / 7) + 1)
}

/** Days left in the running week, today counted; null before the first and after the last. */
export function daysLeftOn(plan: SharedReadPlan, today: Day): number | null {
  const daysPassed = daysBetween(plan.startsOn, today)
  const isRunning = daysPassed >= 0 && daysPassed < 7 * weeksOf(plan)
  return isRunning ? 7 - daysPassed % 7 : null
}

export function chaptersOfWeek(plan: SharedReadPlan, week: number): { from: number, to: number } {
  return {
    from: (week - 1) * plan.chaptersPerWeek + 1,
    to: Math.min(week * plan.chaptersPerWeek, plan.chapterCount),
  }
}

export interface Target {
  targetChapter: number | null
  targetPage: number | null
  targetFraction: number | null
}

/** Where readers should be by the end of this week, or of the first. `pages` are those of the reader's own copy. */
export function targetOn(plan: SharedReadPlan, today: Day, pages: number | null): Target {
  if (!plan.paceEnabled) return { targetChapter: null, targetPage: null, targetFraction: null }
  const { to } = chaptersOfWeek(plan, Math.max(1, weekOn(plan, today)))
  return {
    targetChapter: to,
    targetPage: pages ? Math.ceil(pages * to / plan.chapterCount) : null,
    targetFraction: to / plan.chapterCount,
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

/** A conversation, and the chapter at which it opens. */
export interface Topic {
  topic: number
  opensAtChapter: number
}

/** The conversations of a read in order: one a chapter, in a club one a week. The general one, 0, comes before them. */
export function topicsOf(plan: SharedReadPlan): Topic[] {
  const count = plan.kind === 'club' ? weeksOf(plan) : plan.chapterCount
  const openingChapter = (topic: number) => {
    if (plan.kind === 'club') return chaptersOfWeek(plan, topic).to
    return plan.lockChapters ? topic : 0
  }
  return Array.from({ length: count }, (_, index) => ({ topic: index + 1, opensAtChapter: openingChapter(index + 1) }))
}
