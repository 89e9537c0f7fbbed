/*
 * Gives `retryWhenOnline` a task that is due while nobody is signed in, and sends only if a
 * sign-out is pending.
 */
import { ignoreApiError } from '@/core/logErrors'
import { isSignOutPending } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { retryWhenOnline } from './retryWhenOnline'

/** Sends a sign-out that was made offline. */
export function sendPendingSignOut() {
  const auth = useAuthStore()
  retryWhenOnline(() => !auth.signedIn, () => { if (isSignOutPending()) auth.sendSignOut().catch(ignoreApiError) })
}
