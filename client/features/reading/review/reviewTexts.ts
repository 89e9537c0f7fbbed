import type { BookReview } from '@contract/records'
import { capitalizeFirst } from '@/utils/texts/capitals'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Lists the moods in the order picked, such as "Dark, funny, tense". Without moods, returns the pace. */
export function moodSummary({ moods, pace }: BookReview, translate: TranslateText, locale: string): string {
  const labels = moods.map(mood => translate(`mood.keys.${mood}`, {}))
  if (!labels.length && pace) labels.push(translate(`mood.paces.${pace}`, {}))
  return labels.length
    ? capitalizeFirst(labels.join(', ').toLocaleLowerCase(locale), locale)
    : translate('review.moodNone', {})
}
