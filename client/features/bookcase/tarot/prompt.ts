/*
 * Looks up the text of a card and inserts its letter or translated colour name.
 */
import { dynamicKey, translator } from '@/i18n'
import { colourCard, tarotCardId, type TarotCard } from './cards'

/** Translated task of a card. */
export function tarotCardPrompt(card: TarotCard): string {
  const { t } = translator
  const { set, n, v = '' } = card
  const colour = v && tarotCardId(card) === colourCard ? t(dynamicKey(`kast.wheel.tarot.colours.${v}`)) : ''
  // Card numbers start at 1, the keys of the texts at 0.
  return t(`kast.wheel.tarot.cards.${set}.${n - 1}`, { letter: v, colour })
}
