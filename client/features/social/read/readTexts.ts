import type { Locale } from '@contract/keys'
import type { GroupRead, ReadCard } from '@contract/records'
import { fullDateInSentence } from '@/utils/dates/dateTexts'
import { isFinishedTogether } from '@/utils/social/sharedReads'
import { joinNames } from '@/utils/texts/joinNames'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Names of the other readers, and the week of the schedule until all have finished. */
export function readersAndWeek(t: TranslateText, locale: Locale, card: ReadCard): string {
  const { readers, week, weeks, startsOn } = card
  const others = readers.filter(({ me }) => !me).map(({ person }) => person.displayName)
  const names = others.length ? t('social.g6.youAnd', { names: joinNames(others, locale) }) : t('social.g6.justYou', {})
  if (isFinishedTogether(card)) return names
  const currentWeek = week === 0
    ? t('social.g6.startsOn', { date: fullDateInSentence(startsOn, locale) })
    : t('social.g6.weekOf', { week, weeks })
  return `${names} · ${currentWeek}`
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

/** Explains the goal line in the bars, or says that there is no schedule. Empty before its start and at the end. */
export function goalLineCaption(t: TranslateText, card: ReadCard): string {
  const { week, targetChapter } = card
  if (isFinishedTogether(card)) return ''
  if (targetChapter === null) return t('social.g6.freeReading', {})
  return week > 0 ? t('social.g6.markerIsGoal', {}) : ''
}

/** Says how many chapters the reader is ahead of the first partner, or behind. Empty without a partner. */
export function compareWithPartner(t: TranslateText, { readers }: ReadCard): string {
  const reader = readers.find(({ me }) => me)
  const partner = readers.find(({ me }) => !me)
  if (!reader || !partner) return ''
  const name = partner.person.displayName
  const chaptersApart = Math.abs(reader.chapter - partner.chapter)
  if (chaptersApart === 0) return t('social.g6.even', { name })
  const isAhead = reader.chapter > partner.chapter
  return t(isAhead ? 'social.g6.ahead' : 'social.g6.behind', { n: chaptersApart, name }, chaptersApart)
}

/** Chapters whose conversations are locked. Null if all are open. */
export function lockedChaptersText(t: TranslateText, { lockedFrom: from, lockedTo }: GroupRead): string | null {
  if (from === null) return null
  const to = lockedTo ?? from
  if (to === from) return t('social.g6.lockedOne', { n: from })
  return t(to === from + 1 ? 'social.g6.lockedTwo' : 'social.g6.lockedRange', { from, to })
}
