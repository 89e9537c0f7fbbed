import type { Day, HomeData, UserBook } from '@contract/records'
import { addDays } from '@/utils/dates/days'
import type { TranslateText } from '@/utils/texts/textLabels'

/**
 * Which book of this year it is, and how far the year's goal still is: a sentence each. Only the latest one has the
 * number of them all. Who comes back to an earlier one, as for its stars, hears none.
 */
export function finishedLine(
  { finishedOn }: Pick<UserBook, 'finishedOn'>,
  { booksReadThisYear, booksGoal }: Pick<HomeData, 'booksReadThisYear' | 'booksGoal'>,
  today: Day,
  translate: TranslateText,
): string[] {
  const year = today.slice(0, 4)
  // An evening may last into the next day.
  const isLatest = finishedOn?.startsWith(year) && finishedOn >= addDays(today, -1)
  if (!(booksReadThisYear > 0) || !isLatest) return []
  const bookOfYear = translate('finished.nth', { n: booksReadThisYear, year })
  if (!booksGoal) return [bookOfYear]
  const booksLeft = booksGoal - booksReadThisYear
  return [bookOfYear, booksLeft > 0 ? translate('finished.toGoal', { n: booksLeft }) : translate('finished.goalReached', {})]
}
