import { addDays } from './days'
import type { Day } from './records/values'

/** A guess for a book whose chapters nobody has counted: one for every nine pages. */
export function defaultChapterCount(pages: number | null | undefined): number {
  if (!pages || pages <= 0) return 20
  return Math.min(1000, Math.max(1, Math.floor((pages + 4) / 9)))
}

/** How many weeks the schedule of a shared read has. */
export const planWeeks = (chapters: number, chaptersPerWeek: number): number =>
  Math.ceil(chapters / Math.max(1, chaptersPerWeek))

/** The last day of that schedule. */
export const planEndDate = (startsOn: Day, chapters: number, chaptersPerWeek: number): Day =>
  addDays(startsOn, planWeeks(chapters, chaptersPerWeek) * 7 - 1)
