import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

type Step = 1 | -1

interface Story {
  /** Keys of the slides in order. */
  slideKeys: () => readonly string[]
  /** Index of the first slide to show. If there are fewer slides, the last one is shown. */
  start: number
  close: () => void
}

const stepOfKey: Record<string, Step> = { ArrowRight: 1, ArrowLeft: -1 }

/** Lets the reader go through slides by tap, swipe and keyboard. */
export function useStory({ slideKeys, start, close }: Story) {
  const latestIndex = ref(start)
  /** Key of the current slide, since an update may add slides before it. */
  const shownKey = ref<string>()
  const direction = ref<Step>(1)
  const position = computed(() => {
    const shownIndex = slideKeys().findIndex(key => key === shownKey.value)
    return shownIndex >= 0 ? shownIndex : Math.min(latestIndex.value, slideKeys().length - 1)
  })

  function step(newDirection: Step) {
    const newIndex = position.value + newDirection
    if (newIndex < 0 || newIndex >= slideKeys().length) return
    direction.value = newDirection
    latestIndex.value = newIndex
    shownKey.value = slideKeys()[newIndex]
  }

  useEventListener('keydown', ({ key, altKey, ctrlKey, metaKey }) => {
    // Ignore browser shortcuts.
    if (altKey || ctrlKey || metaKey) return
    if (key === 'Escape') close()
    const keyStep = stepOfKey[key]
    if (keyStep) step(keyStep)
  })

  return { position, direction, step, ...useSwipe(step) }
}

/** Minimum movement for a swipe, and for leaving the slide. */
const [minSwipePx, minPxToLeave] = [10, 50]

function useSwipe(step: (direction: Step) => void) {
  const allowsMotion = useMotion()
  /** Offset of the slide in pixels. */
  const offset = ref(0)
  let touch: { id: number, startX: number, startY: number, movedPx: number } | null = null
  let isSwipe = false

  const gestures = {
    pointerdown({ pointerId, clientX, clientY }: PointerEvent) {
      touch = { id: pointerId, startX: clientX, startY: clientY, movedPx: 0 }
      isSwipe = false
    },
    pointermove({ pointerId, clientX, clientY }: PointerEvent) {
      if (touch?.id !== pointerId) return
      touch.movedPx = clientX - touch.startX
      const horizontalPx = Math.abs(touch.movedPx)
      const verticalPx = Math.abs(clientY - touch.startY)
      if (horizontalPx <= minSwipePx || horizontalPx <= verticalPx) return
      isSwipe = true
      offset.value = allowsMotion.value ? 0.4 * touch.movedPx : 0
    },
  }
  // Listen on the window, since the pointer may be released anywhere.
  useEventListener('pointerup', release)
  useEventListener('pointercancel', release)

  /** Ends a swipe. Uses the last known offset, since a cancelled touch has no position. */
  function release({ pointerId }: PointerEvent) {
    if (touch?.id !== pointerId) return
    const { movedPx } = touch
    touch = null
    offset.value = 0
    const hasLeftSlide = isSwipe && Math.abs(movedPx) > minPxToLeave
    if (hasLeftSlide) step(movedPx < 0 ? 1 : -1)
  }

  /** Handles a tap, and ignores the click after a swipe. */
  function tap(direction: Step) {
    if (!isSwipe) step(direction)
    isSwipe = false
  }

  return { motion: allowsMotion, offset, gestures, tap }
}
