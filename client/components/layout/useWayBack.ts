import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'
import { wayBack } from './wayBack'

/** Within this time a second press belongs to a double tap, in milliseconds. */
const doubleTap = 500

/** Leaves the page for another one, or for the page before, so that the way back never leads here again. */
export function useWayBack() {
  const router = useRouter()
  const page = getCurrentScope()
  let pressedAt = -Infinity

  return (to?: string) => {
    // Whoever taps twice wants to leave this page, not the one before it as well.
    if (!page?.active || performance.now() - pressedAt < doubleTap) return
    pressedAt = performance.now()
    const target = wayBack(router.options.history.state.back, to)
    if (target === null) router.back()
    else void router.replace(target)
  }
}
