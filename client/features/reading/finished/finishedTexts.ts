import type { HomeData, UserBook } from '@contract/records'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Which book of this year it is, and how far the year's goal still is: a sentence each. */
export function finishedLine(
  { finishedOn }: Pick<UserBook, 'finishedOn'>,
  { booksReadThisYear: read, booksGoal: goal }: Pick<HomeData, 'booksReadThisYear' | 'booksGoal'>,
  year: number,
  translate: TranslateText,
): string[] {
  if (!(read > 0) || !finishedOn?.startsWith(`${year}-`)) return []
  const nth = translate('finished.nth', { n: read, year })
  if (!goal) return [nth]
  return [nth, goal > read ? translate('finished.toGoal', { n: goal - read }) : translate('finished.goalReached', {})]
}
