import { router } from '@/router'
import { closeTopModal } from '@/stores/modals'

/** The browser's way back closes a sheet that lies on the page, as the phone's back button does. */
export function closeOverlayOnBack() {
  let isGoingBack = false
  router.options.history.listen((_to, _from, { direction }) => { isGoingBack = direction === 'back' })

  router.beforeEach(() => {
    const hasClosedOverlay = isGoingBack && closeTopModal()
    isGoingBack = false
    return !hasClosedOverlay
  })
}
