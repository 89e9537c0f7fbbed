import { router } from '@/router'
import { closeTopModal } from '@/stores/modals'

/** The browser's way back closes a sheet that lies on the page, as the phone's back button does. */
export function closeOverlayOnBack() {
  let turnsBack = false
  router.options.history.listen((_to, _from, { direction }) => { turnsBack = direction === 'back' })

  router.beforeEach(() => {
    const closes = turnsBack && closeTopModal()
    turnsBack = false
    return !closes
  })
}
