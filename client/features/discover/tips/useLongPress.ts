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
    // What opens now lies under the finger, and would take the click.
    addEventListener('click', endPress, { capture: true, once: true })
    for (const next of ['pointerdown', 'keydown']) addEventListener(next, forget, { capture: true, once: true })
    press()
  }, delay, { immediate: false })

  const forget = () => { fired = false }
  function endPress(event: Event) {
    if (!fired) return
    forget()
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
      forget()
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
    // A link that is dragged along takes the pointer with it, and the press would be none.
    dragstart: (event: Event) => event.preventDefault(),
    keydown(event: KeyboardEvent) {
      if (event.key !== 'ContextMenu' && !(event.shiftKey && event.key === 'F10')) return
      event.preventDefault()
      press()
    },
  }
}
