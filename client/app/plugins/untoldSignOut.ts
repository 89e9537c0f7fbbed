import { ignoreRefusal } from '@/core/faults'
import { signOutIsUntold } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { atEveryChance } from './atEveryChance'

/** Ends on the server, too, what was ended here without a connection. */
export function untoldSignOut() {
  const auth = useAuthStore()
  atEveryChance(() => !auth.signedIn, () => { if (signOutIsUntold()) auth.tellSignOut().catch(ignoreRefusal) })
}
