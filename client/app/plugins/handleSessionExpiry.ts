import { sessionExpired } from '@/core/api'
import { ignoreApiError } from '@/core/faults'
import { isSignOutPending } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'

/** A session may end while the app runs: by its age, or from another device. The next call that fails for it tells. */
export function handleSessionExpiry() {
  const auth = useAuthStore()
  const ui = useUiStore()
  let isChecking = false

  sessionExpired.on(async () => {
    // Whoever signs out knows.
    if (isChecking || !auth.signedIn || isSignOutPending()) return
    isChecking = true
    await auth.load(true).catch(ignoreApiError)
    isChecking = false
    if (auth.signedIn) return
    if (auth.isDeletionUnconfirmed) ui.toast('account.deleted', 'info')
    else ui.toast('errors.unauthorized')
  })
}
