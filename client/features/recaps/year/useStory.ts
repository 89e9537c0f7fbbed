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

const keys: Record<string, Step> = { ArrowRight: 1, ArrowLeft: -1 }

/** Lets the reader go through slides by tap, swipe and keyboard. */
export function useStory({ slides, start, close }: Story) {
  const index = ref(start)
  /** Key of the current slide, since an update may add slides before it. */
  const shown = ref<string>()
  const direction = ref<Step>(1)
  const position = computed(() => {
    const place = shown.value === undefined ? -1 : slides().indexOf(shown.value)
    return place < 0 ? Math.min(index.value, slides().length - 1) : place
  })

  function step(by: Step) {
    const target = position.value + by
    if (target < 0 || target >= slides().length) return
    direction.value = by
    index.value = target
    shown.value = slides()[target]
  }

  useEventListener('keydown', ({ key, altKey, ctrlKey, metaKey }) => {
    // Ignore browser shortcuts.
    if (altKey || ctrlKey || metaKey) return
    if (key === 'Escape') close()
    const by = keys[key]
    if (by) step(by)
  })

  return { position, direction, step, ...useSwipe(step) }
}

/** Minimum pixels for a swipe, and for leaving the slide. */
const [leastMove, enough] = [10, 50]

function useSwipe(step: (by: Step) => void) {
  const motion = useMotion()
  /** Offset of the slide in pixels. */
  const offset = ref(0)
  let finger: { id: number, x: number, y: number, dx: number } | null = null
  let isSwipe = false

  const gestures = {
    pointerdown({ pointerId: id, clientX: x, clientY: y }: PointerEvent) {
      finger = { id, x, y, dx: 0 }
      isSwipe = false
    },
    pointermove({ pointerId, clientX, clientY }: PointerEvent) {
      if (finger?.id !== pointerId) return
      finger.dx = clientX - finger.x
      const across = Math.abs(finger.dx)
      if (across <= leastMove || across <= Math.abs(clientY - finger.y)) return
      isSwipe = true
      offset.value = motion.value ? 0.4 * finger.dx : 0
    },
  }
  // Listen on the window, since the pointer may be released anywhere.
  useEventListener('pointerup', release)
  useEventListener('pointercancel', release)

  /** Ends a swipe. Uses the last known offset, since a cancelled touch has no position. */
  function release({ pointerId }: PointerEvent) {
    if (finger?.id !== pointerId) return
    const { dx } = finger
    finger = null
    offset.value = 0
    if (isSwipe && Math.abs(dx) > enough) step(dx < 0 ? 1 : -1)
  }

  /** Handles a tap, and ignores the click after a swipe. */
  function tap(by: Step) {
    if (!isSwipe) step(by)
    isSwipe = false
  }

  return { motion, offset, gestures, tap }
}
