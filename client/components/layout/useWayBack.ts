import { useRouter } from 'vue-router'
import { wayBack } from './wayBack'

/** Leaves the page for another one, or for the page before, so that the way back never leads here again. */
export function useWayBack() {
  const router = useRouter()
  return (to?: string) => {
    const target = wayBack(router.options.history.state.back, to)
    if (target === null) router.back()
    else void router.replace(target)
  }
}
