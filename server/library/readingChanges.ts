import type { Status } from '@contract/keys'
import type { Day } from '@contract/records'
import type { userBooks } from '../db/schema'

/** A stored reading, with the page count of the reader's copy or else of the work. */
export type Reading = typeof userBooks.$inferSelect & { pageTotal: number | null }
export type ReadingChange = Partial<typeof userBooks.$inferInsert>

/** The columns on which a change of status depends. A book that is being added has no status yet. */
type ReadingState = { status: Status | null } & Pick<Reading,
  'startedOn' | 'startedFromTbrOn' | 'tbrOn' | 'progressPage' | 'percent' | 'pageBefore' | 'percentBefore' | 'pageTotal'>

export const blankReading: ReadingState = {
  status: null, startedOn: null, startedFromTbrOn: null, tbrOn: null, progressPage: 0, percent: 0, pageBefore: null,
  percentBefore: null, pageTotal: null,
}

/** Progress in percent, or null if the page count is unknown. */
export function percentOf(page: number, pageTotal: number | null): number | null {
  return pageTotal ? Math.min(100, Math.round(100 * page / pageTotal)) : null
}

/** The columns that change with the status of a reading. */
export function statusChange(reading: ReadingState, newStatus: Status, today: Day): ReadingChange {
  if (newStatus === reading.status) return {}
  return {
    status: newStatus,
    ...(reading.status === 'read' && reopenChange(reading)),
    ...(newStatus === 'read' && finishChange(reading, today)),
    ...(newStatus === 'reading' && startChange(reading, today)),
    ...(newStatus === 'tbr' && { tbrOn: reading.tbrOn ?? today }),
  }
}

/** A missing start date becomes today, but stays unknown if the book has progress and doesn't come from the TBR. */
function startChange(reading: ReadingState, today: Day): ReadingChange {
  const { status, startedOn, startedFromTbrOn, progressPage, percent, pageBefore, percentBefore } = reading
  const hadProgressBeforeFinish = Boolean(pageBefore || percentBefore)
  const hasProgress = status === 'read' ? hadProgressBeforeFinish : progressPage > 0 || percent > 0
  const wasStartedEarlier = hasProgress && status !== 'tbr'
  return {
    startedOn: startedOn ?? (wasStartedEarlier ? null : today),
    startedFromTbrOn: status === 'tbr' ? today : startedFromTbrOn,
  }
}

function finishChange({ startedOn, progressPage, percent, pageTotal }: ReadingState, today: Day): ReadingChange {
  // After a flight west, the book may have been started "tomorrow". It can't be finished before that.
  const startsAfterToday = startedOn !== null && startedOn > today
  return {
    finishedOn: startsAfterToday ? startedOn : today,
    progressPage: pageTotal ?? progressPage,
    percent: 100,
    pageBefore: progressPage,
    percentBefore: percent,
  }
}

function reopenChange({ pageBefore, percentBefore, pageTotal }: ReadingState): ReadingChange {
  const progressPage = pageBefore ?? 0
  return {
    finishedOn: null,
    progressPage,
    percent: percentOf(progressPage, pageTotal) ?? percentBefore ?? 0,
    pageBefore: null,
    percentBefore: null,
  }
}

/**
 * The columns that change with the page count. The page stays the same and its percentage is recalculated. If only a
 * percentage is known, the page is calculated from it.
 */
export function pageCountChange(
  { status, progressPage, percent }: Pick<Reading, 'status' | 'progressPage' | 'percent'>, pageCount: number,
): ReadingChange {
  if (status === 'read') return { pageCount, progressPage: pageCount }
  const page = progressPage || Math.round(pageCount * percent / 100)
  return { pageCount, progressPage: page, percent: percentOf(page, pageCount) ?? percent }
}

/** A position that the reader enters: a page, or a percentage if the book has no page count. */
export interface ReadingPosition { page?: number | null, percent?: number | null }

/**
 * The columns that change with a new position. A finished book stays at its end, but its furthest position is saved in
 * case the reader reopens it. Without a page count, pages and percentages can't be compared, so a new page replaces the
 * percentage, and vice versa.
 */
export function positionChange(reading: Reading, { page, percent }: ReadingPosition): ReadingChange {
  const replacesPage = !reading.pageTotal && Boolean(percent)
  const replacesPercent = !reading.pageTotal && Boolean(page) && !percent
  if (reading.status === 'read') {
    const pageIfReopened = Math.max(reading.pageBefore ?? 0, page ?? 0)
    const percentIfReopened = Math.max(reading.percentBefore ?? 0, percent ?? 0)
    return { pageBefore: replacesPage ? 0 : pageIfReopened, percentBefore: replacesPercent ? 0 : percentIfReopened }
  }
  const newPage = replacesPage ? 0 : page ?? reading.progressPage
  const percentWithoutPageCount = replacesPercent ? 0 : percent ?? reading.percent
  return { progressPage: newPage, percent: percentOf(newPage, reading.pageTotal) ?? percentWithoutPageCount }
}
