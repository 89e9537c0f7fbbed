import { sessionExpired } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { isSignOutPending } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'

/** Signs the reader out if a call shows that the session has expired or was ended from another device. */
export function handleSessionExpiry() {
  const auth = useAuthStore()
  const ui = useUiStore()
  let isChecking = false

  sessionExpired.on(async () => {
    // Show no message if the reader is signing out.
    if (isChecking || !auth.signedIn || isSignOutPending()) return
    isChecking = true
    await auth.refetch().catch(ignoreApiError)
    isChecking = false
    if (auth.signedIn) return
    const wasAccountDeleted = auth.isDeletionUnconfirmed
    if (wasAccountDeleted) ui.toast('account.deleted', 'info')
    else ui.toast('errors.unauthorized')
  })
}
