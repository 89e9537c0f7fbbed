import type { Locale } from '@contract/keys'
import type { GroupRead, ReadCard } from '@contract/records'
import { fullDateInSentence } from '@/utils/dates/dateTexts'
import { isFinishedTogether } from '@/utils/social/sharedReads'
import { joinNames } from '@/utils/texts/joinNames'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Who reads with the reader, and how far the schedule is until all have finished. */
export function readersAndWeek(t: TranslateText, locale: Locale, card: ReadCard): string {
  const { readers, week, weeks, startsOn } = card
  const others = readers.filter(({ me }) => !me).map(({ person }) => person.displayName)
  const who = others.length ? t('social.g6.youAnd', { names: joinNames(others, locale) }) : t('social.g6.justYou', {})
  if (isFinishedTogether(card)) return who
  const when = week === 0
    ? t('social.g6.startsOn', { date: fullDateInSentence(startsOn, locale) })
    : t('social.g6.weekOf', { week, weeks })
  return `${who} · ${when}`
}

export const stopNotice = (t: TranslateText, locale: Locale, { stopped, book: { title } }: ReadCard): string =>
  t('social.stop.notice', {
    name: joinNames(stopped.map(({ displayName }) => displayName), locale), title,
  }, stopped.length)

export function weekTitle(t: TranslateText, card: ReadCard): string {
  const { week, targetChapter } = card
  if (isFinishedTogether(card)) return t('social.g6.progress', {})
  if (week === 0) return t('social.g6.notStarted', {})
  return targetChapter === null ? t('social.g6.progress', {}) : t('social.g6.thisWeek', { chapter: targetChapter })
}

/** What the line through the bars means; nothing before the start, and when all have finished. */
export function goalLineCaption(t: TranslateText, card: ReadCard): string {
  const { week, targetChapter } = card
  if (isFinishedTogether(card)) return ''
  if (targetChapter === null) return t('social.g6.freeReading', {})
  return week > 0 ? t('social.g6.markerIsGoal', {}) : ''
}

/** How the reader stands to the first partner; nothing without one. */
export function leadOverPartner(t: TranslateText, { readers }: ReadCard): string {
  const own = readers.find(({ me }) => me)
  const other = readers.find(({ me }) => !me)
  if (!own || !other) return ''
  const name = other.person.displayName
  const n = own.chapter - other.chapter
  if (n === 0) return t('social.g6.even', { name })
  return n > 0 ? t('social.g6.ahead', { n, name }, n) : t('social.g6.behind', { n: -n, name }, -n)
}

/** The chapters that nobody tells of yet; null when all are open. */
export function lockedChaptersText(t: TranslateText, { lockedFrom: from, lockedTo }: GroupRead): string | null {
  if (from === null) return null
  const to = lockedTo ?? from
  if (to === from) return t('social.g6.lockedOne', { n: from })
  return t(to === from + 1 ? 'social.g6.lockedTwo' : 'social.g6.lockedRange', { from, to })
}
