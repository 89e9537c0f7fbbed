import { addDays } from './days'
import type { Day } from './records/values'

/** Estimates the number of chapters of a book: one for every nine pages. */
export function defaultChapterCount(pages: number | null | undefined): number {
  if (!pages || pages <= 0) return 20
  return Math.min(1000, Math.max(1, Math.floor((pages + 4) / 9)))
}

/** Number of weeks in the schedule of a shared read. */
export const planWeeks = (chapters: number, chaptersPerWeek: number): number =>
  Math.ceil(chapters / Math.max(1, chaptersPerWeek))

/** Last day in the schedule of a shared read. */
export const planEndDate = (startsOn: Day, chapters: number, chaptersPerWeek: number): Day =>
  addDays(startsOn, planWeeks(chapters, chaptersPerWeek) * 7 - 1)
