/*
 * Turns the state of the wheel into translated texts, with one set for books and one for tarot
 * cards. Each text is a computed that reads the mode itself, so switching modes changes them all
 * without any call from outside.
 */
import { computed, reactive, type Ref } from 'vue'
import { useTranslate, type MessageKey } from '@/i18n'
import { formatCount } from '@/utils/texts/numbers'
import { tarotDeckCards, type TarotDeck } from '../tarot/cards'
import type { WheelMode } from './useReadingWheel'

interface WheelState {
  mode: Ref<WheelMode>
  deck: Ref<TarotDeck>
  spinning: Ref<boolean>
  books: Ref<readonly unknown[]>
}

/** Texts for the wheel or the cards. */
export function useWheelTexts({ mode, deck, spinning, books }: WheelState) {
  const { t, locale } = useTranslate()

  function wheelCaption(): string {
    if (spinning.value) return t('kast.wheel.spinning')
    const bookCount = books.value.length
    if (bookCount === 1) return t('kast.wheel.allOne')
    // An empty list also ends up here, with n as 0.
    return t('kast.wheel.all', { n: formatCount(bookCount, locale.value) })
  }

  function tarotCaption(): string {
    if (spinning.value) return t('kast.wheel.tarot.drawing')
    // The count depends on the chosen deck, not on the number of books.
    return t('kast.wheel.tarot.count', { n: tarotDeckCards(deck.value).length })
  }

  const textForMode = (wheelKey: MessageKey, tarotKey: MessageKey) =>
    computed(() => t(mode.value === 'books' ? wheelKey : tarotKey))

  // reactive() unwraps the computeds, so callers read texts without .value. Destructuring the
  // result would lose the updates.
  return reactive({
    caption: computed(() => mode.value === 'books' ? wheelCaption() : tarotCaption()),
    intro: textForMode('kast.wheel.intro', 'kast.wheel.tarot.intro'),
    sub: textForMode('kast.wheel.sub', 'kast.wheel.tarot.sub'),
    startLabel: textForMode('kast.wheel.spin', 'kast.wheel.tarot.draw'),
    again: textForMode('kast.wheel.again', 'kast.wheel.tarot.again'),
  })
}
