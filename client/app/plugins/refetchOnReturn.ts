import { useDocumentVisibility, useIdle } from '@vueuse/core'
import { watch } from 'vue'
import { ignoreApiError } from '@/core/faults'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { booksChanged, changedElsewhere } from '@/stores/events'
import { useReconnectStore } from '@/stores/reconnect'

/** After so long without any of them, nobody may have been there, in milliseconds. */
const idleAfterMs = 60_000
/** Presses count when they are over: pages load anew then, and what was meant might move away from under the finger. */
const activityEvents = ['mousemove', 'mouseup', 'wheel', 'keyup', 'touchend'] as const

/** While nobody looked, or nothing got through, books and settings may have changed elsewhere, or the session ended. */
export function refetchOnReturn() {
  const auth = useAuthStore()
  const reconnect = useReconnectStore()
  const visibility = useDocumentVisibility()
  const { idle } = useIdle(idleAfterMs, { events: [...activityEvents] })

  watch(() => reconnect.mayRefetch && visibility.value === 'visible' && !idle.value, hasReturned => {
    if (hasReturned && auth.signedIn) void changedElsewhere.trigger()
  })

  // It may have been opened just when the connection was away.
  router.afterEach((to, from) => { if (to.path !== from.path) reconnect.resetBackoff() })

  changedElsewhere.on(() => {
    void booksChanged.trigger()
    auth.load(true).catch(ignoreApiError)
  })
}
