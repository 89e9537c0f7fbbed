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
  const byMode = (forBooks: MessageKey, forTarot: MessageKey) => computed(() => t(mode.value === 'books' ? forBooks : forTarot))

  const caption = computed(() => {
    if (mode.value === 'tarot') {
      return spinning.value
        ? t('kast.wheel.tarot.drawing')
        : t('kast.wheel.tarot.count', { n: tarotDeckCards(deck.value).length })
    }
    if (spinning.value) return t('kast.wheel.spinning')
    const count = books.value.length
    return count === 1 ? t('kast.wheel.allOne') : t('kast.wheel.all', { n: formatCount(count, locale.value) })
  })

  return reactive({
    caption,
    intro: byMode('kast.wheel.intro', 'kast.wheel.tarot.intro'),
    sub: byMode('kast.wheel.sub', 'kast.wheel.tarot.sub'),
    startLabel: byMode('kast.wheel.spin', 'kast.wheel.tarot.draw'),
    again: byMode('kast.wheel.again', 'kast.wheel.tarot.again'),
  })
}
