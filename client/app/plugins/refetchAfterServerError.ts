import { useTimeoutFn } from '@vueuse/core'
import { serverFailed } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { changedElsewhere } from '@/stores/events'

/** After so long pages ask again, in milliseconds; while the trouble lasts, after twice as long each time. */
const [firstWait, longestWait] = [5000, 60_000]
/** Trouble that comes so long after the last try is another. */
const calm = 30_000

/** Nobody tells when a server is out of trouble: a page that could not load would stay empty until its reader left. */
export function refetchAfterServerError() {
  const auth = useAuthStore()
  let wait = firstWait
  let triedAt = -Infinity

  const { isPending, start } = useTimeoutFn(() => {
    triedAt = performance.now()
    wait = Math.min(2 * wait, longestWait)
    // Whoever comes back to a window has it load anew by itself.
    if (auth.signedIn && !document.hidden) void changedElsewhere.trigger()
  }, () => wait, { immediate: false })

  serverFailed.on(() => {
    if (isPending.value) return
    if (performance.now() > triedAt + calm) wait = firstWait
    start()
  })
}
