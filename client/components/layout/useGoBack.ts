import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'
import { backTarget } from './backTarget'

/** Maximum milliseconds between the presses of a double tap. */
const doubleTapMs = 500

/** Returns a function that leaves the page, so that the browser's back button doesn't return to it. */
export function useGoBack() {
  const router = useRouter()
  const pageScope = getCurrentScope()
  let pressedAt = -Infinity

  return (target?: string) => {
    const isDoubleTap = performance.now() - pressedAt < doubleTapMs
    const hasLeftPage = !pageScope?.active
    if (isDoubleTap || hasLeftPage) return
    pressedAt = performance.now()
    const previousPage = router.options.history.state.back
    const replacementPage = backTarget(previousPage, target)
    const shouldGoBack = replacementPage === null
    if (shouldGoBack) router.back()
    else void router.replace(replacementPage)
  }
}
