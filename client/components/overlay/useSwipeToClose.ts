import { ref, type Ref } from 'vue'

const minSwipeDistance = 8
/** Share of the panel's width. */
const closingDistance = 0.3
/** Pixels per millisecond. */
const closingSpeed = 0.5

interface Swipe {
  /** Pointer that started the swipe. Other fingers are ignored. */
  pointerId: number
  startX: number
  startY: number
  movedAt: number
  speed: number
  hasBegun: boolean
}

interface SwipeOptions {
  panel: Readonly<Ref<HTMLElement | null>>
  /** Whether a touch on this element may move the panel. */
  mayStart: (target: Element) => boolean
  close: () => void
}

/** Lets a panel at the right edge follow a swipe to the right. A long or fast swipe closes the panel. */
export function useSwipeToClose({ panel, mayStart, close }: SwipeOptions) {
  const offset = ref(0)
  let swipe: Swipe | null = null

  function press(event: PointerEvent) {
    if (event.pointerType === 'mouse' || swipe?.hasBegun || !mayStart(event.target as Element)) return
    const { pointerId, clientX: startX, clientY: startY, timeStamp: movedAt } = event
    swipe = { pointerId, startX, startY, movedAt, speed: 0, hasBegun: false }
  }

  function move({ pointerId, clientX, clientY, timeStamp }: PointerEvent) {
    if (!swipe || pointerId !== swipe.pointerId) return
    const distance = clientX - swipe.startX
    if (!swipe.hasBegun) {
      const isVertical = Math.abs(distance) < Math.abs(clientY - swipe.startY)
      if (Math.abs(distance) < minSwipeDistance || isVertical) return
      swipe.hasBegun = true
      panel.value?.setPointerCapture(pointerId)
    }
    const newOffset = Math.max(0, distance)
    swipe.speed = (newOffset - offset.value) / Math.max(1, timeStamp - swipe.movedAt)
    swipe.movedAt = timeStamp
    offset.value = newOffset
  }

  function release({ pointerId }: PointerEvent) {
    if (!swipe || pointerId !== swipe.pointerId) return
    const { hasBegun, speed } = swipe
    swipe = null
    if (!hasBegun || !panel.value) return
    const shouldClose = offset.value > closingDistance * panel.value.offsetWidth || speed > closingSpeed
    if (shouldClose) close()
    else offset.value = 0
  }

  function reset() {
    swipe = null
    offset.value = 0
  }

  const touches = { pointerdown: press, pointermove: move, pointerup: release, pointercancel: release }
  return { offset, reset, touches }
}
