import { dynamicKey, translator } from '@/i18n'
import { colourCard, tarotCardId, type TarotCard } from './cards'

/** What a card asks the reader to read, in their language. */
export function tarotCardPrompt(card: TarotCard): string {
  const { t } = translator
  const { set, n, v = '' } = card
  const colour = v && tarotCardId(card) === colourCard ? t(dynamicKey(`kast.wheel.tarot.colours.${v}`)) : ''
  return t(`kast.wheel.tarot.cards.${set}.${n - 1}`, { letter: v, colour })
}
