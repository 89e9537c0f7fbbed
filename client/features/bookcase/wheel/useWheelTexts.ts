import { computed, reactive, type Ref } from 'vue'
import { useTranslate } from '@/i18n'
import { formatCount } from '@/utils/texts/numbers'
import { tarotDeckCards, type TarotDeck } from '../tarot/cards'
import type { WheelMode } from './useReadingWheel'

interface WheelState {
  mode: Ref<WheelMode>
  deck: Ref<TarotDeck>
  spinning: Ref<boolean>
  books: Ref<readonly unknown[]>
}

/** What the page says about the wheel or the cards. */
export function useWheelTexts({ mode, deck, spinning, books }: WheelState) {
  const { t, locale } = useTranslate()
  const byMode = (forBooks: string, forTarot: string) =>
    computed(() => t(`kast.wheel.${mode.value === 'books' ? forBooks : `tarot.${forTarot}`}`))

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
    intro: byMode('intro', 'intro'),
    sub: byMode('sub', 'sub'),
    go: byMode('spin', 'draw'),
    again: byMode('again', 'again'),
  })
}
