import type { ChallengeSlot } from '@contract/records'
import { useTranslate } from '@/i18n'

/** What a square asks for: in a word or two, and in full. */
export function useBingoTexts() {
  const { t } = useTranslate()

  function squareText({ prompt, text }: ChallengeSlot, length: 'short' | 'long'): string {
    if (prompt && prompt !== 'custom') return t(`slots.bingo.prompts.${prompt}.${length}`)
    return text || t('slots.bingo.prompts.custom.short')
  }
  return { squareText }
}
