import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

type Step = 1 | -1

interface Story {
  /** Keys of the slides in order. */
  slides: () => readonly string[]
  /** Index of the first slide to show. If there are fewer slides, the last one is shown. */
  start: number
  close: () => void
}

const stepOfKey: Record<string, Step> = { ArrowRight: 1, ArrowLeft: -1 }

/** Lets the reader go through slides by tap, swipe and keyboard. */
export function useStory({ slides, start, close }: Story) {
  const index = ref(start)
  /** Key of the current slide, since an update may add slides before it. */
  const shownKey = ref<string>()
  const direction = ref<Step>(1)
  const position = computed(() => {
    const shownIndex = shownKey.value === undefined ? -1 : slides().indexOf(shownKey.value)
    return shownIndex < 0 ? Math.min(index.value, slides().length - 1) : shownIndex
  })

  function step(by: Step) {
    const newIndex = position.value + by
    if (newIndex < 0 || newIndex >= slides().length) return
    direction.value = by
    index.value = newIndex
    shownKey.value = slides()[newIndex]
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

function useSwipe(step: (by: Step) => void) {
  const motion = useMotion()
  /** Offset of the slide in pixels. */
  const offset = ref(0)
  let touch: { id: number, startX: number, startY: number, dx: number } | null = null
  let isSwipe = false

  const gestures = {
    pointerdown({ pointerId, clientX, clientY }: PointerEvent) {
      touch = { id: pointerId, startX: clientX, startY: clientY, dx: 0 }
      isSwipe = false
    },
    pointermove({ pointerId, clientX, clientY }: PointerEvent) {
      if (touch?.id !== pointerId) return
      touch.dx = clientX - touch.startX
      const horizontalPx = Math.abs(touch.dx)
      const verticalPx = Math.abs(clientY - touch.startY)
      if (horizontalPx <= minSwipePx || horizontalPx <= verticalPx) return
      isSwipe = true
      offset.value = motion.value ? 0.4 * touch.dx : 0
    },
  }
  // Listen on the window, since the pointer may be released anywhere.
  useEventListener('pointerup', release)
  useEventListener('pointercancel', release)

  /** Ends a swipe. Uses the last known offset, since a cancelled touch has no position. */
  function release({ pointerId }: PointerEvent) {
    if (touch?.id !== pointerId) return
    const { dx } = touch
    touch = null
    offset.value = 0
    if (isSwipe && Math.abs(dx) > minPxToLeave) step(dx < 0 ? 1 : -1)
  }

  /** Handles a tap, and ignores the click after a swipe. */
  function tap(by: Step) {
    if (!isSwipe) step(by)
    isSwipe = false
  }

  return { motion, offset, gestures, tap }
}
