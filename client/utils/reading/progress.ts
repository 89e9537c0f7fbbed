import { reactive } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { readStoredJson, writeStoredJson } from '../browser/storage'
import type { TranslateText } from '../texts/textLabels'

const progressUnitKeys = ['page', 'percent'] as const
export type ProgressUnit = typeof progressUnitKeys[number]

const storageKey = 'ruvo.progressUnit'

/** How the reader counts, by book. It is a habit of the device and says nothing about its owner. */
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

/** Null without a page total, like `percentToPage`. */
export const pageToPercent = (page: number, total?: number | null): number | null =>
  total && total > 0 ? clampPercent(Math.round(page / total * 100)) : null

export const percentToPage = (percent: number, total?: number | null): number | null =>
  total && total > 0 ? Math.round(clampPercent(percent) / 100 * total) : null

/** The pages of the reader's own copy, else of the work. */
export const pageTotal = ({ pageCount, book }: UserBook): number | null => pageCount ?? book.pages

/** How far the reader is, in the unit chosen for the book. The texts of `home` write pages out in full. */
export function progressLabel(translate: TranslateText, userBook: UserBook, texts: 'home' | 'homePick' = 'homePick') {
  const page = userBook.progressPage
  const total = pageTotal(userBook)
  if (progressUnitOf(userBook) === 'percent') {
    return translate(`${texts}.percent`, { n: pageToPercent(page, total) ?? userBook.percent })
  }
  return total ? translate(`${texts}.pageOf`, { page, total }) : translate(`${texts}.page`, { page })
}

/** How long the rest of a book takes at the pace so far; null while there is none. */
export function minutesLeft({ pageCount, progressPage, secondsPerPage }: UserBook): number | null {
  if (!pageCount || progressPage <= 0 || !secondsPerPage) return null
  return Math.round(Math.max(0, pageCount - progressPage) * secondsPerPage / 60)
}

export function timeLeftKey(minutes: number | null): { key: 'leftHours' | 'leftMinutes', n: number } | null {
  if (minutes === null || minutes <= 0) return null
  return minutes >= 60 ? { key: 'leftHours', n: Math.round(minutes / 60) } : { key: 'leftMinutes', n: minutes }
}
