import type { Locale } from '@contract/keys'
import type { CardReader, ReadCard } from '@contract/records'
import { formatDayMonth } from '@/utils/dates/dateTexts'
import { isFinishedTogether } from '@/utils/social/sharedReads'
import { joinNames } from '@/utils/texts/joinNames'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Progress of one reader, or the average of a club. */
export interface CardRow {
  name: string
  /** Progress in the book, from 0 to 1. */
  progress: number
  chapter: number
  /** Progress as a text. */
  label: string
}

export const cardPath = ({ kind, clubId, id }: ReadCard): string =>
  kind === 'club' ? `/buddy/club/${clubId}` : `/buddy/read/${id}`

/** Names the participants or the club. */
export function cardHeading(t: TranslateText, locale: Locale, { kind, clubName, partners }: ReadCard): string {
  if (kind === 'club') return t('social.card.readAlong', { club: clubName ?? '' })
  if (!partners.length) return t('social.g6.title', {})
  return t('home.buddyWith', { name: joinNames(partners.map(({ displayName }) => displayName), locale) })
}

/** Target of this week, from 0 to 1. Null if the week has no target. */
export const weeklyTarget = (card: ReadCard): number | null =>
  card.week === 0 || isFinishedTogether(card) ? null : card.targetFraction

/** Describes the target of this week, or says when the shared read starts. Empty if all have finished. */
export function weeklyTargetText(t: TranslateText, locale: Locale, card: ReadCard): string {
  if (isFinishedTogether(card)) return ''
  const { kind, week, weeks, startsOn, weekFrom, weekTo, targetChapter, targetPage } = card
  if (week === 0) return t('social.card.starts', { date: formatDayMonth(startsOn, locale) })
  if (kind === 'club') return t('social.card.clubWeek', { week, weeks, from: weekFrom, to: weekTo })
  if (targetChapter === null) return t('social.card.free', {})
  if (targetPage === null) return t('social.card.weekNoPage', { chapter: targetChapter })
  return t('home.buddyWeek', { chapter: targetChapter, page: targetPage })
}

/** Returns all participants of a buddy read, or the reader and the average of a club. */
export function cardRows(t: TranslateText, card: ReadCard): CardRow[] {
  const { kind, readers, averageFraction, averageChapter } = card
  const isClub = kind === 'club'
  const progressLabel = ({ finished, reached: hasReachedTarget, chapter }: CardReader) => {
    if (finished) return t('social.card.done', {})
    return isClub && hasReachedTarget ? t('social.card.reached', {}) : t('home.buddyChapter', { n: chapter })
  }
  const shownReaders = isClub ? readers.filter(({ me }) => me) : readers
  const readerRows = shownReaders.map(reader => ({
    name: reader.me ? t('social.you', {}) : reader.person.displayName,
    progress: reader.fraction,
    chapter: reader.chapter,
    label: progressLabel(reader),
  }))
  if (!isClub) return readerRows

  const chapter = Math.round(averageChapter ?? 0)
  const label = t('social.card.average', { n: chapter })
  return [...readerRows, { name: t('social.card.club', {}), progress: averageFraction ?? 0, chapter, label }]
}
