import { reactive } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { readStoredJson, writeStoredJson } from '../browser/storage'
import type { TranslateText } from '../texts/textLabels'

const progressUnitKeys = ['page', 'percent'] as const
export type ProgressUnit = typeof progressUnitKeys[number]

const storageKey = 'ruvo.progressUnit'

/** The unit chosen for each book. It is stored for the device, not for a reader, since it reveals nothing private. */
const progressUnits = reactive<Record<Id, ProgressUnit>>(Object.fromEntries(
  Object.entries(readStoredJson<Record<Id, ProgressUnit>>(storageKey) ?? {})
    .filter(([, unit]) => progressUnitKeys.includes(unit)),
))

export const progressUnitOf = ({ id, format }: Pick<UserBook, 'id' | 'format'>): ProgressUnit =>
  progressUnits[id] ?? (format === 'audio' ? 'percent' : 'page')

export function setProgressUnit(userBookId: Id, unit: ProgressUnit) {
  progressUnits[userBookId] = unit
  writeStoredJson(storageKey, progressUnits)
}

const clampPercent = (percent: number) => Math.min(100, Math.max(0, percent))

/** Returns null if the page total is unknown, like `percentToPage`. */
export const pageToPercent = (page: number, total?: number | null): number | null =>
  total && total > 0 ? clampPercent(Math.round(page / total * 100)) : null

export const percentToPage = (percent: number, total?: number | null): number | null =>
  total && total > 0 ? Math.round(clampPercent(percent) / 100 * total) : null

/** Returns the page count of the reader's copy, or else of the work. */
export const pageTotal = ({ pageCount, book }: UserBook): number | null => pageCount ?? book.pages

/**
 * Returns the unit in which a position is shown. Without a page count, another device may have saved only a page or
 * only a percentage. That one is then shown, whichever unit this device uses. Finished books are shown at 100%.
 */
export function shownUnit(userBook: UserBook): ProgressUnit {
  const { status, progressPage, percent } = userBook
  if (pageTotal(userBook)) return progressUnitOf(userBook)
  if (status === 'read') return 'percent'
  const hasBothOrNeither = Boolean(progressPage) === Boolean(percent)
  if (hasBothOrNeither) return progressUnitOf(userBook)
  return percent ? 'percent' : 'page'
}

type ShownPosition = { page: number, percent: number | null } | { page: null, percent: number }

/** Returns the page and percentage to show. Without a page count, they could contradict each other, so one is null. */
export function shownPosition(userBook: UserBook): ShownPosition {
  const { progressPage: page, percent } = userBook
  const isUnread = !page && !percent
  if (pageTotal(userBook) || isUnread) return { page, percent }
  return shownUnit(userBook) === 'percent' ? { page: null, percent } : { page, percent: null }
}

/** Describes the reader's position in the unit chosen for the book. The `home` texts don't abbreviate "page". */
export function progressLabel(translate: TranslateText, userBook: UserBook, texts: 'home' | 'homePick' = 'homePick') {
  const page = userBook.progressPage
  const total = pageTotal(userBook)
  if (shownUnit(userBook) === 'percent') {
    return translate(`${texts}.percent`, { n: pageToPercent(page, total) ?? userBook.percent })
  }
  return total ? translate(`${texts}.pageOf`, { page, total }) : translate(`${texts}.page`, { page })
}

/** Estimates the time for the rest of a book. Returns null if the pace, progress or page count is unknown. */
export function minutesLeft({ pageCount, progressPage, secondsPerPage }: UserBook): number | null {
  if (!pageCount || progressPage <= 0 || !secondsPerPage) return null
  return Math.round(Math.max(0, pageCount - progressPage) * secondsPerPage / 60)
}

export function timeLeftKey(minutes: number | null): { key: 'leftHours' | 'leftMinutes', n: number } | null {
  if (minutes === null || minutes <= 0) return null
  return minutes >= 60 ? { key: 'leftHours', n: Math.round(minutes / 60) } : { key: 'leftMinutes', n: minutes }
}
