import { ref, type Ref } from 'vue'

const slack = 8
/** Share of the panel's width. */
const farEnough = 0.3
/** Pixels per millisecond. */
const fastEnough = 0.5

interface Swipe {
  /** Other fingers are ignored. */
  pointerId: number
  startX: number
  startY: number
  movedAt: number
  speed: number
  begun: boolean
}

interface SwipeOptions {
  panel: Readonly<Ref<HTMLElement | null>>
  /** Called for each touch. */
  mayStart: (target: Element) => boolean
  close: () => void
}

/** Lets a panel at the right edge follow a swipe to the right, and closes it. */
export function useSwipeToClose({ panel, mayStart, close }: SwipeOptions) {
  const offset = ref(0)
  let swipe: Swipe | null = null

  function release({ pointerId }: PointerEvent) {
    if (!swipe || pointerId !== swipe.pointerId) return
    const dropped = swipe
    swipe = null
    if (!dropped.begun || !panel.value) return
    if (offset.value > farEnough * panel.value.offsetWidth || dropped.speed > fastEnough) close()
    else offset.value = 0
  }

  function reset() {
    swipe = null
    offset.value = 0
  }

  return {
    offset,
    reset,
    touches: {
      pointerdown(event: PointerEvent) {
        if (event.pointerType === 'mouse' || swipe?.begun || !mayStart(event.target as Element)) return
        const { pointerId, clientX: startX, clientY: startY, timeStamp: movedAt } = event
        swipe = { pointerId, startX, startY, movedAt, speed: 0, begun: false }
      },
      pointermove(event: PointerEvent) {
        if (!swipe || event.pointerId !== swipe.pointerId) return
        const way = event.clientX - swipe.startX
        if (!swipe.begun) {
          const isVertical = Math.abs(way) < Math.abs(event.clientY - swipe.startY)
          if (Math.abs(way) < slack || isVertical) return
          swipe.begun = true
          panel.value?.setPointerCapture(event.pointerId)
        }
        const next = Math.max(0, way)
        swipe.speed = (next - offset.value) / Math.max(1, event.timeStamp - swipe.movedAt)
        swipe.movedAt = event.timeStamp
        offset.value = next
      },
      pointerup: release,
      pointercancel: release,
    },
  }
}
