import { useTimeoutFn } from '@vueuse/core'
import { serverFailed } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { refetchNeeded } from '@/stores/events'

/** The delay before a refetch doubles, up to the maximum, while errors continue. */
const [firstDelayMs, maxDelayMs] = [5000, 60_000]
/** An error this long after the last refetch starts again with the first delay. */
const resetAfterMs = 30_000

/** Refetches data after server errors. Otherwise, a page that failed to load would stay empty. */
export function refetchAfterServerError() {
  const auth = useAuthStore()
  let delayMs = firstDelayMs
  let refetchedAt = -Infinity

  const { isPending, start } = useTimeoutFn(() => {
    refetchedAt = performance.now()
    delayMs = Math.min(2 * delayMs, maxDelayMs)
    // Hidden windows refetch by themselves when they are shown again.
    if (auth.signedIn && !document.hidden) void refetchNeeded.trigger()
  }, () => delayMs, { immediate: false })

  serverFailed.on(() => {
    if (isPending.value) return
    const wasStable = performance.now() > refetchedAt + resetAfterMs
    if (wasStable) delayMs = firstDelayMs
    start()
  })
}
