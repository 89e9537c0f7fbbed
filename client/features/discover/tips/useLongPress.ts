import { useTimeoutFn } from '@vueuse/core'

/** Maximum movement in pixels during a long press. */
const slip = 10

/**
 * Calls a function after a long press, or when the menu key of a keyboard is pressed. Add the returned listeners to an
 * element. The click after a long press is ignored.
 */
export function useLongPress(press: () => void, delay = 500) {
  let from: { x: number, y: number } | null = null
  let fired = false

  const { start, stop } = useTimeoutFn(() => {
    fired = true
    // Block the click after the long press, which would hit the opened sheet.
    addEventListener('click', endPress, { capture: true, once: true })
    for (const next of ['pointerdown', 'keydown']) addEventListener(next, resetPress, { capture: true, once: true })
    press()
  }, delay, { immediate: false })

  const resetPress = () => { fired = false }
  function endPress(event: Event) {
    if (!fired) return
    resetPress()
    event.preventDefault()
    event.stopPropagation()
  }

  function cancel() {
    stop()
    from = null
  }

  return {
    pointerdown({ button, clientX: x, clientY: y }: PointerEvent) {
      if (button !== 0) return
      resetPress()
      from = { x, y }
      start()
    },
    pointermove({ clientX, clientY }: PointerEvent) {
      if (from && Math.hypot(clientX - from.x, clientY - from.y) > slip) cancel()
    },
    pointerup: cancel,
    pointercancel: cancel,
    pointerleave: cancel,
    clickCapture: endPress,
    contextmenu: (event: Event) => event.preventDefault(),
    // Prevent dragging the link, which would cancel the long press.
    dragstart: (event: Event) => event.preventDefault(),
    keydown(event: KeyboardEvent) {
      if (event.key !== 'ContextMenu' && !(event.shiftKey && event.key === 'F10')) return
      event.preventDefault()
      press()
    },
  }
}
