import { daysBetween } from '@contract/days'
import type { Locale } from '@contract/keys'
import type { GroupRead, Instant, ReadCard, ReadKind, TalkTopic } from '@contract/records'
import { formatDayMonth } from '@/utils/dates/dateTexts'
import { dayKey } from '@/utils/dates/days'
import { isolateBidi } from '@/utils/texts/isolateBidi'
import { joinNames } from '@/utils/texts/joinNames'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Names of the others in the read. */
export const partnerNames = ({ partners }: Pick<ReadCard, 'partners'>, locale: Locale) =>
  joinNames(partners.map(({ displayName }) => displayName), locale)

export function topicName(t: TranslateText, kind: ReadKind, topic: number): string {
  if (topic === 0) return t('social.chat.general', {})
  return t(kind === 'club' ? 'social.chat.week' : 'social.chat.chapter', { n: topic })
}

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
  const locked = topics.filter(({ open }) => !open)
  const from = lockedFrom ?? locked[0]?.topic
  const to = lockedTo ?? locked.at(-1)?.topic
  if (!locked.length || from === undefined || to === undefined) return null

  const names = partnerNames(card, locale) || t('social.chat.others', {})
  if (card.kind === 'club') return t('social.chat.lockNoteWeek', { from, names: t('social.chat.others', {}) })
  if (to === from) return t('social.chat.lockNoteOne', { n: from, names })
  return t(to === from + 1 ? 'social.chat.lockNoteTwo' : 'social.chat.lockNoteRange', { from, to, names })
}

/** Day of a message: its weekday within the last week, otherwise its date. */
export function messageDay(t: TranslateText, locale: Locale, moment: Instant, now = new Date()): string {
  const date = new Date(moment)
  const ago = daysBetween(dayKey(date), dayKey(now))
  if (ago <= 0) return t('social.chat.today', {})
  if (ago === 1) return t('social.chat.yesterday', {})
  const isRecent = now.getTime() - date.getTime() < 6 * 86_400_000
  return isRecent ? date.toLocaleDateString(locale, { weekday: 'long' }) : formatDayMonth(dayKey(date), locale)
}

export const messageTime = (moment: Instant, locale: Locale): string =>
  new Date(moment).toLocaleTimeString(locale === 'en' ? 'en-GB' : locale, { hour: '2-digit', minute: '2-digit' })
