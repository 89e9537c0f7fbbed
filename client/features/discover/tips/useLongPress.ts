import { useTimeoutFn } from '@vueuse/core'

/** Longer movements cancel the long press, since the reader is probably scrolling. */
const maxMovementPx = 10

/**
 * Calls a function after a long press, or when the menu key of a keyboard is pressed. Add the returned listeners to an
 * element. The click after a long press is ignored.
 */
export function useLongPress(onLongPress: () => void, delayMs = 500) {
  let startPoint: { x: number, y: number } | null = null
  const { ignoreNextClick, allowClicks, blockIgnoredClick } = clickGuard()

  const { start: startTimer, stop: stopTimer } = useTimeoutFn(() => {
    ignoreNextClick()
    onLongPress()
  }, delayMs, { immediate: false })

  function cancel() {
    stopTimer()
    startPoint = null
  }

  return {
    pointerdown({ button, clientX: x, clientY: y }: PointerEvent) {
      const isMainButton = button === 0
      if (!isMainButton) return
      allowClicks()
      startPoint = { x, y }
      startTimer()
    },
    pointermove({ clientX, clientY }: PointerEvent) {
      if (!startPoint) return
      const movementPx = Math.hypot(clientX - startPoint.x, clientY - startPoint.y)
      if (movementPx > maxMovementPx) cancel()
    },
    pointerup: cancel,
    pointercancel: cancel,
    pointerleave: cancel,
    clickCapture: blockIgnoredClick,
    contextmenu: (event: Event) => event.preventDefault(),
    // Prevent dragging the link, which would cancel the long press.
    dragstart: (event: Event) => event.preventDefault(),
    keydown(event: KeyboardEvent) {
      const isMenuKey = event.key === 'ContextMenu' || (event.shiftKey && event.key === 'F10')
      if (!isMenuKey) return
      event.preventDefault()
      onLongPress()
    },
  }
}

/** Ignores the click that ends a long press, which would hit the opened sheet. Any new press allows clicks again. */
function clickGuard() {
  let isIgnoring = false
  const allowClicks = () => { isIgnoring = false }

  function blockIgnoredClick(event: Event) {
    if (!isIgnoring) return
    allowClicks()
    event.preventDefault()
    event.stopPropagation()
  }

  function ignoreNextClick() {
    isIgnoring = true
    const onNextEvent = { capture: true, once: true }
    addEventListener('click', blockIgnoredClick, onNextEvent)
    addEventListener('pointerdown', allowClicks, onNextEvent)
    addEventListener('keydown', allowClicks, onNextEvent)
  }

  return { ignoreNextClick, allowClicks, blockIgnoredClick }
}
