import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'
import { backTarget } from './backTarget'

/** Within this time a second press belongs to a double tap, in milliseconds. */
const doubleTap = 500

/** Leaves the page for another one, or for the page before, so that the way back never leads here again. */
export function useGoBack() {
  const router = useRouter()
  const page = getCurrentScope()
  let pressedAt = -Infinity

  return (to?: string) => {
    // Whoever taps twice wants to leave this page, not the one before it as well.
    if (!page?.active || performance.now() - pressedAt < doubleTap) return
    pressedAt = performance.now()
    const target = backTarget(router.options.history.state.back, to)
    if (target === null) router.back()
    else void router.replace(target)
  }
}
