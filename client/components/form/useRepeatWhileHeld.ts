import { onBeforeUnmount } from 'vue'

const firstDelayMs = 380
const minDelayMs = 50
const delayFactor = 0.8

/** Calls a function at once and then repeatedly, faster and faster, until the button is released. */
export function useRepeatWhileHeld(action: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stopRepeating = () => clearTimeout(timer)

  function startRepeating() {
    stopRepeating()
    action()
    repeatAfter(firstDelayMs)
  }

  function repeatAfter(delayMs: number) {
    timer = setTimeout(() => {
      action()
      repeatAfter(Math.max(minDelayMs, delayMs * delayFactor))
    }, delayMs)
  }

  onBeforeUnmount(stopRepeating)
  return { startRepeating, stopRepeating }
}
