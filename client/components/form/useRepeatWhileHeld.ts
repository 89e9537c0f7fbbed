import { onBeforeUnmount } from 'vue'

const firstDelay = 380
const shortestDelay = 50
const haste = 0.8

/** Calls a function at once and then repeatedly, faster and faster, until it is released. */
export function useRepeatWhileHeld(act: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const release = () => clearTimeout(timer)

  function startRepeating() {
    release()
    act()
    repeatAfter(firstDelay)
  }

  function repeatAfter(delay: number) {
    timer = setTimeout(() => {
      act()
      repeatAfter(Math.max(shortestDelay, delay * haste))
    }, delay)
  }

  onBeforeUnmount(release)
  return { startRepeating, release }
}
