/*
 * Squares with a fixed prompt get its translation in the asked length, while others show their own
 * text or, without one, a translated placeholder.
 */
import type { ChallengeSlot } from '@contract/records'
import { useTranslate } from '@/i18n'

/** Short and full texts of bingo squares. */
export function useBingoTexts() {
  const { t } = useTranslate()

  function squareText({ prompt, text }: ChallengeSlot, length: 'short' | 'long'): string {
    if (prompt && prompt !== 'custom') return t(`slots.bingo.prompts.${prompt}.${length}`)
    return text || t('slots.bingo.prompts.custom.short')
  }
  return { squareText }
}
