import { useTimeoutFn } from '@vueuse/core'

/** How far a finger may slip and still hold, in pixels. */
const slip = 10

/**
 * Calls a function when something is held down, or when a keyboard's menu key is pressed on it. The listeners go on one
 * element. The click that ends a long press opens nothing.
 */
export function useLongPress(press: () => void, delay = 500) {
  let from: { x: number, y: number } | null = null
  let fired = false

  const { start, stop } = useTimeoutFn(() => {
    fired = true
    press()
  }, delay, { immediate: false })

  function cancel() {
    stop()
    from = null
  }

  return {
    pointerdown({ button, clientX: x, clientY: y }: PointerEvent) {
      if (button !== 0) return
      fired = false
      from = { x, y }
      start()
    },
    pointermove({ clientX, clientY }: PointerEvent) {
      if (from && Math.hypot(clientX - from.x, clientY - from.y) > slip) cancel()
    },
    pointerup: cancel,
    pointercancel: cancel,
    pointerleave: cancel,
    clickCapture(event: MouseEvent) {
      if (!fired) return
      fired = false
      event.preventDefault()
      event.stopPropagation()
    },
    contextmenu: (event: Event) => event.preventDefault(),
    keydown(event: KeyboardEvent) {
      if (event.key !== 'ContextMenu' && !(event.shiftKey && event.key === 'F10')) return
      event.preventDefault()
      press()
    },
  }
}
