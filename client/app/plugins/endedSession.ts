import { signInRefused } from '@/core/api'
import { ignoreRefusal } from '@/core/faults'
import { signOutIsUntold } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'

/** A session may end while the app runs: by its age, or from another device. The next call that fails for it tells. */
export function endedSession() {
  const auth = useAuthStore()
  const ui = useUiStore()
  let asking = false

  signInRefused.on(async () => {
    // Whoever signs out knows.
    if (asking || !auth.signedIn || signOutIsUntold()) return
    asking = true
    await auth.load(true).catch(ignoreRefusal)
    asking = false
    if (auth.signedIn) return
    if (auth.deletionUntold) ui.toast('account.deleted', 'info')
    else ui.toast('errors.unauthorized')
  })
}
