import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import type { UserBook } from '@contract/records'
import { useMotion } from '@/components/composables/useMotion'
import { putDownCard, tarotCardId, type TarotCard, type TarotDeck } from '../tarot/cards'
import { drawTarotCard, fillTarotValue, readTarotRecent, rememberTarotDraw, writeTarotRecent } from '../tarot/draw'
import { matchTarotCard } from '../tarot/match'
import { tarotCardPrompt } from '../tarot/prompt'
import { randomIndex } from '../tarot/randomIndex'
import { rotationTo } from './spin'
import { useWheelBooks } from './useWheelBooks'

export const wheelModes = ['books', 'tarot'] as const
export type WheelMode = typeof wheelModes[number]

export interface ChosenBook {
  userBook: UserBook
  /** Task of the card, or null for the wheel. */
  prompt: string | null
}

/** Longer than any animation of the wheel or cards. */
const animationTimeoutMs = 6_500

/** Chooses the next book from the TBR with the wheel or a card. */
export function useReadingWheel() {
  const { tbrBooks, putDownBooks, lastFinished, loading, failed, load, loadPutDown } = useWheelBooks()
  const motion = useMotion()

  const mode = ref<WheelMode>('books')
  const deck = ref<TarotDeck>('fantasy')
  const phase = ref<'idle' | 'spinning' | 'card'>('idle')
  const spinning = computed(() => phase.value === 'spinning')
  const chosen = shallowRef<ChosenBook | null>(null)

  /** Rotation in degrees. Each spin increases it, so that the wheel never turns back. */
  const rotation = ref(0)
  /** Books and result of the latest spin. The books stay on the wheel even if the TBR changes. */
  const latestSpin = shallowRef<{ books: UserBook[], index: number } | null>(null)
  const wheelBooks = computed(() => latestSpin.value?.books ?? tbrBooks.value)

  const card = shallowRef<TarotCard | null>(null)
  const choosingSelf = ref(false)
  const match = computed(() =>
    card.value && matchTarotCard(card.value, tbrBooks.value, putDownBooks.value, new Date().getFullYear()))
  watch(card, () => { choosingSelf.value = false })

  // End the spin or shuffle even if the browser never reports the end of its animation.
  const finishAnimation = () => mode.value === 'books' ? finishSpin() : finishShuffle()
  const animationTimeout = useTimeoutFn(finishAnimation, animationTimeoutMs, { immediate: false })

  function startAnimation() {
    phase.value = 'spinning'
    animationTimeout.start()
  }

  function endAnimation(nextPhase: 'idle' | 'card') {
    animationTimeout.stop()
    phase.value = nextPhase
  }

  function spin() {
    if (spinning.value || !tbrBooks.value.length) return
    const index = randomIndex(tbrBooks.value.length)
    latestSpin.value = { books: [...tbrBooks.value], index }
    rotation.value = rotationTo(index, tbrBooks.value.length, rotation.value)
    startAnimation()
  }

  function finishSpin() {
    if (!spinning.value) return
    endAnimation('idle')
    const userBook = latestSpin.value?.books[latestSpin.value.index]
    if (userBook) chosen.value = { userBook, prompt: null }
  }

  function drawNextCard() {
    if (spinning.value) return
    const recentCardIds = readTarotRecent(deck.value)
    const drawnCard = fillTarotValue(drawTarotCard(deck.value, recentCardIds), tbrBooks.value)
    writeTarotRecent(deck.value, rememberTarotDraw(recentCardIds, drawnCard))
    const needsPutDownBooks = tarotCardId(drawnCard) === putDownCard
    if (needsPutDownBooks) void loadPutDown()
    card.value = drawnCard
    startAnimation()
  }

  function finishShuffle() {
    if (spinning.value) endAnimation('card')
  }

  function reset() {
    endAnimation('idle')
    card.value = null
    latestSpin.value = null
    rotation.value = 0
  }
  watch([mode, deck], reset)

  function choose(userBook: UserBook) {
    chosen.value = { userBook, prompt: card.value && tarotCardPrompt(card.value) }
  }

  /** Returns to the wheel or the card. */
  function closeChosenBook() {
    chosen.value = null
    latestSpin.value = null
  }

  function again() {
    closeChosenBook()
    reset()
    if (mode.value === 'tarot') drawNextCard()
  }

  return {
    tbrBooks, lastFinished, loading, failed, load, motion, mode, deck, phase, spinning, chosen, rotation, wheelBooks,
    card, match, choosingSelf, spin, finishSpin, drawNextCard, finishShuffle, reset, choose, closeChosenBook,
    again,
  }
}
