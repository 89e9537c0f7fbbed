import type { Status } from '@contract/keys'
import type { Day } from '@contract/records'
import type { userBooks } from '../db/schema'

/** A reading as it is stored, with the pages of the reader's copy or else of the work. */
export type Reading = typeof userBooks.$inferSelect & { pageTotal: number | null }
export type ReadingChange = Partial<typeof userBooks.$inferInsert>

/** What a change of status looks at. A book that is being added has no status yet. */
type ReadingState = { status: Status | null } & Pick<Reading,
  'startedOn' | 'startedFromTbrOn' | 'tbrOn' | 'progressPage' | 'percent' | 'pageBefore' | 'percentBefore' | 'pageTotal'>

export const blankReading: ReadingState = {
  status: null, startedOn: null, startedFromTbrOn: null, tbrOn: null, progressPage: 0, percent: 0, pageBefore: null,
  percentBefore: null, pageTotal: null,
}

/** Progress in percent; null when nobody knows how many pages there are. */
export function percentOf(page: number, pageTotal: number | null): number | null {
  return pageTotal ? Math.min(100, Math.round(100 * page / pageTotal)) : null
}

/** All that changes with the status of a reading. Choosing the status it has changes nothing. */
export function move(reading: ReadingState, to: Status, today: Day): ReadingChange {
  if (to === reading.status) return {}
  return {
    status: to,
    ...(reading.status === 'read' && reopenChange(reading)),
    ...(to === 'read' && finishChange(reading, today)),
    ...(to === 'reading' && startChange(reading, today)),
    ...(to === 'tbr' && { tbrOn: reading.tbrOn ?? today }),
  }
}

/** Who had got somewhere in a book before began it on a day that nobody has said. One from the pile begins anew. */
function startChange(reading: ReadingState, today: Day): ReadingChange {
  const { status, startedOn, startedFromTbrOn, progressPage, percent, pageBefore, percentBefore } = reading
  const hasProgress = status === 'read' ? pageBefore || percentBefore : progressPage || percent
  const wasStartedEarlier = hasProgress && status !== 'tbr'
  return {
    startedOn: startedOn ?? (wasStartedEarlier ? null : today),
    startedFromTbrOn: status === 'tbr' ? today : startedFromTbrOn,
  }
}

function finishChange({ startedOn, progressPage, percent, pageTotal }: ReadingState, today: Day): ReadingChange {
  return {
    // Who flew west may have started tomorrow.
    finishedOn: startedOn && startedOn > today ? startedOn : today,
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
 * A copy with another number of pages: the page stays, its share of the book changes. A book that has been counted in
 * percent until now gets its page from them.
 */
export function pageCountChange({ status, progressPage, percent }: Reading, pageCount: number): ReadingChange {
  if (status === 'read') return { pageCount, progressPage: pageCount }
  const page = progressPage || Math.round(pageCount * percent / 100)
  return { pageCount, progressPage: page, percent: percentOf(page, pageCount) ?? percent }
}

/** How far a reader says to be: on a page, or at a percentage of a book without any. */
export interface ReadingPosition {
  page?: number | null
  percent?: number | null
}

/** A finished book stays at its end, and goes back to the furthest page should it be opened again. */
export function positionChange(reading: Reading, { page, percent }: ReadingPosition): ReadingChange {
  if (reading.status === 'read') {
    return {
      pageBefore: Math.max(reading.pageBefore ?? 0, page ?? 0),
      percentBefore: Math.max(reading.percentBefore ?? 0, percent ?? 0),
    }
  }
  const progressPage = page ?? reading.progressPage
  return { progressPage, percent: percentOf(progressPage, reading.pageTotal) ?? percent ?? reading.percent }
}
