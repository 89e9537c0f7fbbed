import { ignoreApiError } from '@/core/faults'
import { isSignOutPending } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { retryWhenOnline } from './retryWhenOnline'

/** Ends on the server, too, what was ended here without a connection. */
export function sendPendingSignOut() {
  const auth = useAuthStore()
  retryWhenOnline(() => !auth.signedIn, () => { if (isSignOutPending()) auth.sendSignOut().catch(ignoreApiError) })
}
