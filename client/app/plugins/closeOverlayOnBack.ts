import { router } from '@/router'
import { closeTopModal } from '@/stores/modals'

/** Makes the browser's back button close an open overlay first, like the phone's back button. */
export function closeOverlayOnBack() {
  let isGoingBack = false
  router.options.history.listen((_to, _from, { direction }) => { isGoingBack = direction === 'back' })

  router.beforeEach(() => {
    const hasClosedOverlay = isGoingBack && closeTopModal()
    isGoingBack = false
    return !hasClosedOverlay
  })
}
