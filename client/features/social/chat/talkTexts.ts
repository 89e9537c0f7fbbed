/*
 * Builds the texts around the conversations of a shared read: topic names, chips, placeholders,
 * subtitles, lock notes and message times. The functions keep no state and get the translator or
 * locale as arguments. Clubs count topics in weeks and other reads in chapters, while topic 0 is
 * the general conversation.
 */
import { daysBetween } from '@contract/days'
import type { Locale } from '@contract/keys'
import type { GroupRead, Instant, ReadCard, ReadKind, TalkTopic } from '@contract/records'
import { formatDayMonth } from '@/utils/dates/dateTexts'
import { dayKey } from '@/utils/dates/days'
import { isolateBidi } from '@/utils/texts/isolateBidi'
import { joinNames } from '@/utils/texts/joinNames'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Names of the other participants of a shared read. */
export const partnerNames = ({ partners }: Pick<ReadCard, 'partners'>, locale: Locale) =>
  joinNames(partners.map(({ displayName }) => displayName), locale)

export function topicName(t: TranslateText, kind: ReadKind, topic: number): string {
  if (topic === 0) return t('social.chat.general', {})
  return t(kind === 'club' ? 'social.chat.week' : 'social.chat.chapter', { n: topic })
}

/**
 * A club chip has the same label whether open or locked. For chapters, a locked topic 3 shows just
 * "3", and an open one the translated chip text.
 */
export function topicChipLabel(t: TranslateText, kind: ReadKind, { topic, open }: Pick<TalkTopic, 'topic' | 'open'>): string {
  if (kind === 'club') return t('social.chat.weekChip', { n: topic })
  return open ? t('social.chat.chapterChip', { n: topic }) : String(topic)
}

export function composerPlaceholder(t: TranslateText, kind: ReadKind, topic: number): string {
  if (topic === 0) return t('social.chat.writeGeneral', {})
  return t(kind === 'club' ? 'social.chat.writeWeek' : 'social.chat.writeChapter', { n: topic })
}

/** Book of a conversation, and its club or other readers. */
export function conversationSubtitle(t: TranslateText, locale: Locale, card: ReadCard): string {
  const { kind, book: { title }, clubName, partners } = card
  if (kind === 'club') return `${isolateBidi(title)} · ${isolateBidi(clubName ?? '')}`
  return partners.length ? t('social.chat.withLine', { title, names: partnerNames({ partners }, locale) }) : title
}

/** Says which conversations are locked, and when they open. Null if all are open. */
export function lockedTopicsNote(t: TranslateText, locale: Locale, read: GroupRead): string | null {
  const { card, topics, lockedFrom, lockedTo } = read
  const lockedTopics = topics.filter(({ open }) => !open)
  // Without explicit limits, the first and last locked topics are used, which relies on `topics`
  // being in ascending order. If 1 and 2 of four topics are open, this gives 3 to 4, and so the
  // note for two.
  const from = lockedFrom ?? lockedTopics[0]?.topic
  const to = lockedTo ?? lockedTopics.at(-1)?.topic
  if (!lockedTopics.length || from === undefined || to === undefined) return null

  const others = t('social.chat.others', {})
  if (card.kind === 'club') return t('social.chat.lockNoteWeek', { from, names: others })
  const names = partnerNames(card, locale) || others
  if (to === from) return t('social.chat.lockNoteOne', { n: from, names })
  return t(to === from + 1 ? 'social.chat.lockNoteTwo' : 'social.chat.lockNoteRange', { from, to, names })
}

/** Day of a message: today, yesterday, its weekday if it is less than six days old, otherwise its date. */
export function messageDay(t: TranslateText, locale: Locale, moment: Instant, now = new Date()): string {
  const date = new Date(moment)
  const daysAgo = daysBetween(dayKey(date), dayKey(now))
  // A negative number of days, for example when the device's clock is behind, also counts as
  // today.
  if (daysAgo <= 0) return t('social.chat.today', {})
  if (daysAgo === 1) return t('social.chat.yesterday', {})
  // Compares elapsed time, not calendar days: on Sunday at 09:00 a message from Monday at 10:00
  // still shows its weekday, but from 10:00 on it shows its date.
  const isWithinSixDays = now.getTime() - date.getTime() < 6 * 86_400_000
  return isWithinSixDays ? date.toLocaleDateString(locale, { weekday: 'long' }) : formatDayMonth(dayKey(date), locale)
}

/**
 * Plain `en` would format the time as in the US, with AM and PM, while `en-GB` uses 24 hours.
 */
export const messageTime = (moment: Instant, locale: Locale): string =>
  new Date(moment).toLocaleTimeString(locale === 'en' ? 'en-GB' : locale, { hour: '2-digit', minute: '2-digit' })
