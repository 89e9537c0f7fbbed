/*
 * Turns touches and mouse presses into a vertical drag of a sheet. A press creates the drag, moves
 * update its offset and speed, an animation frame shows the offset, and the release either slides
 * the sheet out and calls close or slides it back. The handlers share the current drag and the
 * pending frame, and endDrag clears both.
 */
import type { Ref } from 'vue'

const minDragDistance = 6
const closingDistance = 90
/** Pixels per millisecond. */
const closingSpeed = 0.6

interface Drag {
  startY: number
  offset: number
  movedAt: number
  /**
   * Measured between the last two moves, so a fast flick after a slow start still closes the
   * sheet. It's negative while the finger moves back up.
   */
  speed: number
  hasBegun: boolean
}

interface DragOptions {
  sheet: Readonly<Ref<HTMLElement | null>>
  /** Whether a touch on this element may drag the sheet. */
  mayStart: (target: Element) => boolean
  close: () => void
}

/** Lets a sheet follow the finger down, and closes the sheet if it was moved far or fast enough. */
export function useDragToClose({ sheet, mayStart, close }: DragOptions) {
  let drag: Drag | null = null
  let frame = 0

  function press(y: number, time: number) {
    drag = { startY: y, offset: 0, movedAt: time, speed: 0, hasBegun: false }
    if (sheet.value) sheet.value.style.willChange = 'transform'
  }

  /** Returns whether the sheet follows the finger. */
  function followFinger(y: number, time: number): boolean {
    if (!drag || !sheet.value) return false
    const distance = y - drag.startY
    if (!drag.hasBegun) {
      const isScrollingContent = distance < -minDragDistance
      if (isScrollingContent) {
        // Without a drag, later moves of this touch are ignored, even if the finger turns and goes
        // down.
        endDrag()
        return false
      }
      if (distance < minDragDistance) return false
      drag.hasBegun = true
      sheet.value.style.transition = 'none'
    }
    const offset = Math.max(0, distance)
    // From 7 to 20 pixels in 20 milliseconds gives 0.65. The minimum of 1 prevents a division by
    // zero when two moves have the same time.
    drag.speed = (offset - drag.offset) / Math.max(1, time - drag.movedAt)
    drag.offset = offset
    drag.movedAt = time
    // One pending frame is enough for several moves, because showOffset reads the latest offset.
    frame ||= requestAnimationFrame(showOffset)
    return true
  }

  function showOffset() {
    frame = 0
    if (drag && sheet.value) sheet.value.style.transform = `translateY(${drag.offset}px)`
  }

  function endDrag(): Drag | null {
    const endedDrag = drag
    drag = null
    cancelAnimationFrame(frame)
    // Must be 0 again, or followFinger would never request another frame.
    frame = 0
    if (sheet.value) sheet.value.style.willChange = ''
    return endedDrag
  }

  function release() {
    const element = sheet.value
    const endedDrag = endDrag()
    // A touch can end here twice, through the listener on its element and the handler on the
    // sheet. The second call finds no drag and stops.
    if (!element || !endedDrag?.hasBegun) return
    const shouldClose = endedDrag.offset > closingDistance || endedDrag.speed > closingSpeed
    if (shouldClose) slideOut(element)
    else slideBack(element)
  }

  function slideOut(element: HTMLElement) {
    element.style.transition = 'transform .18s var(--leave)'
    element.style.transform = 'translateY(100%)'
    setTimeout(close, 120)
  }

  function slideBack(element: HTMLElement) {
    element.style.transition = 'transform .2s var(--settle)'
    element.style.transform = ''
    // A new drag may have set a transform meanwhile, and its transition of none has to stay.
    setTimeout(() => { if (!element.style.transform) element.style.transition = '' }, 220)
  }

  /** Ends dragging, and returns the sheet to its usual position without an animation. */
  function reset() {
    endDrag()
    if (sheet.value) Object.assign(sheet.value.style, { transform: '', transition: '' })
  }

  return {
    reset,
    touches: {
      touchstartPassive(event: TouchEvent) {
        // Another finger doesn't interrupt a drag that has begun.
        if (drag?.hasBegun) return
        endDrag()
        const [finger, another] = event.touches
        const target = event.target as Element
        if (!finger || another || !mayStart(target)) return
        press(finger.clientY, event.timeStamp)
        // Listen on the touched element, which gets these events even if it is removed from the page.
        for (const end of ['touchend', 'touchcancel']) target.addEventListener(end, release, { once: true })
      },
      touchmove(event: TouchEvent) {
        const [finger] = event.touches
        if (!finger || event.defaultPrevented) return
        const isDragging = followFinger(finger.clientY, event.timeStamp)
        // Keeps the browser from scrolling while the sheet follows the finger.
        if (isDragging && event.cancelable) event.preventDefault()
      },
      touchend: release,
      touchcancel: release,
    },
    /** With a mouse, only the grip can be dragged. */
    mouse: {
      pointerdown(event: PointerEvent) {
        if (event.pointerType !== 'mouse' || event.button !== 0) return
        // Capturing the pointer keeps the moves and the release coming when the mouse leaves the
        // grip.
        (event.currentTarget as Element).setPointerCapture(event.pointerId)
        press(event.clientY, event.timeStamp)
      },
      pointermove(event: PointerEvent) {
        if (event.pointerType === 'mouse') followFinger(event.clientY, event.timeStamp)
      },
      pointerup(event: PointerEvent) {
        if (event.pointerType === 'mouse') release()
      },
      pointercancel(event: PointerEvent) {
        if (event.pointerType === 'mouse') release()
      },
    },
  }
}
