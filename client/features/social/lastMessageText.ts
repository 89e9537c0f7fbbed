/*
 * Formats the last message as its author and quoted text, or gives a fallback text for a
 * conversation that has no message yet.
 */
import type { TalkTopic } from '@contract/records'
import { isolateBidi } from '@/utils/texts/isolateBidi'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Author and text of a conversation's last message. */
export function lastMessageText(t: TranslateText, { last }: TalkTopic): string {
  if (!last) return t('social.g6.noMessages', {})
  return `${last.mine ? t('social.you', {}) : isolateBidi(last.author.displayName)}: “${isolateBidi(last.body)}”`
}
