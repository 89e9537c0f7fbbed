import { useTimeoutFn } from '@vueuse/core'
import { serverFailed } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { changedElsewhere } from '@/stores/events'

/** After so long pages ask again, in milliseconds; while the trouble lasts, after twice as long each time. */
const [firstDelayMs, maxDelayMs] = [5000, 60_000]
/** Trouble that comes so long after the last try is another. */
const resetAfterMs = 30_000

/** Nobody tells when a server is out of trouble: a page that could not load would stay empty until its reader left. */
export function refetchAfterServerError() {
  const auth = useAuthStore()
  let delayMs = firstDelayMs
  let refetchedAt = -Infinity

  const { isPending, start } = useTimeoutFn(() => {
    refetchedAt = performance.now()
    delayMs = Math.min(2 * delayMs, maxDelayMs)
    // Whoever comes back to a window has it load anew by itself.
    if (auth.signedIn && !document.hidden) void changedElsewhere.trigger()
  }, () => delayMs, { immediate: false })

  serverFailed.on(() => {
    if (isPending.value) return
    if (performance.now() > refetchedAt + resetAfterMs) delayMs = firstDelayMs
    start()
  })
}
