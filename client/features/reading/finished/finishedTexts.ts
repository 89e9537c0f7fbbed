import type { Day, HomeData, UserBook } from '@contract/records'
import { addDays } from '@/utils/dates/days'
import type { TranslateText } from '@/utils/texts/textLabels'

/**
 * Says which book of the year this is, and how many are left to reach the goal. Returns nothing for a book that was
 * finished earlier: the count includes all later books.
 */
export function yearProgressTexts(
  { finishedOn }: Pick<UserBook, 'finishedOn'>,
  { booksReadThisYear, booksGoal }: Pick<HomeData, 'booksReadThisYear' | 'booksGoal'>,
  today: Day,
  translate: TranslateText,
): string[] {
  const year = today.slice(0, 4)
  // The reader may finish a book in the evening and open this page after midnight.
  const wasJustFinished = finishedOn?.startsWith(year) && finishedOn >= addDays(today, -1)
  if (booksReadThisYear === 0 || !wasJustFinished) return []
  const bookOfYear = translate('finished.nth', { n: booksReadThisYear, year })
  if (!booksGoal) return [bookOfYear]
  const booksLeft = booksGoal - booksReadThisYear
  const goalText = booksLeft > 0
    ? translate('finished.toGoal', { n: booksLeft })
    : translate('finished.goalReached', {})
  return [bookOfYear, goalText]
}
