import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'
import { backTarget } from './backTarget'

/** Maximum milliseconds between the presses of a double tap. */
const doubleTap = 500

/** Returns a function that leaves the page, so that the browser's back button doesn't return to it. */
export function useGoBack() {
  const router = useRouter()
  const page = getCurrentScope()
  let pressedAt = -Infinity

  return (to?: string) => {
    // A double tap leaves only this page.
    if (!page?.active || performance.now() - pressedAt < doubleTap) return
    pressedAt = performance.now()
    const target = backTarget(router.options.history.state.back, to)
    if (target === null) router.back()
    else void router.replace(target)
  }
}
