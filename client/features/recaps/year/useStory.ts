import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

type Step = 1 | -1

interface Story {
  /** The keys of the slides, in their order. */
  slides: () => readonly string[]
  /** The slide to begin with, from 0; beyond the end it is the last. */
  start: number
  close: () => void
}

const keys: Record<string, Step> = { ArrowRight: 1, ArrowLeft: -1 }

/** Leads through slides by tap, swipe and key. Nothing comes before the first or after the last. */
export function useStory({ slides, start, close }: Story) {
  const index = ref(start)
  /** What is read on another device meanwhile may bring slides before this one. */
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
    // With these the browser has something else in mind.
    if (altKey || ctrlKey || metaKey) return
    if (key === 'Escape') close()
    const by = keys[key]
    if (by) step(by)
  })

  return { position, direction, step, ...useSwipe(step) }
}

/** From here on a finger doesn't rest or scroll, but swipes; and this far a slide is pushed away. In pixels. */
const [leastMove, enough] = [10, 50]

function useSwipe(step: (by: Step) => void) {
  const motion = useMotion()
  /** How far the slide has followed the finger. */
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
  // Wherever a finger or a mouse lets go.
  useEventListener('pointerup', release)
  useEventListener('pointercancel', release)

  /** Counts how far the finger was seen to go: a cancelled touch names no place. */
  function release({ pointerId }: PointerEvent) {
    if (finger?.id !== pointerId) return
    const { dx } = finger
    finger = null
    offset.value = 0
    if (isSwipe && Math.abs(dx) > enough) step(dx < 0 ? 1 : -1)
  }

  /** A swipe may end in a click, which is none. */
  function tap(by: Step) {
    if (!isSwipe) step(by)
    isSwipe = false
  }

  return { motion, offset, gestures, tap }
}
