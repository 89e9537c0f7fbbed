import { useDocumentVisibility, useIdle } from '@vueuse/core'
import { watch } from 'vue'
import { ignoreApiError } from '@/core/logErrors'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { booksChanged, refetchNeeded } from '@/stores/events'
import { useReconnectStore } from '@/stores/reconnect'

/** Without activity for this long, the reader counts as away. */
const idleAfterMs = 60_000
/** Only the end of a press counts, because a refetch could move the pressed button away from under the finger. */
const activityEvents = ['mousemove', 'mouseup', 'wheel', 'keyup', 'touchend'] as const

/** Refetches when the reader or connection is back: data may have changed elsewhere, or the session may have ended. */
export function refetchOnReturn() {
  const auth = useAuthStore()
  const reconnect = useReconnectStore()
  const visibility = useDocumentVisibility()
  const { idle } = useIdle(idleAfterMs, { events: [...activityEvents] })

  const isUsingApp = () => visibility.value === 'visible' && !idle.value
  watch(() => reconnect.mayRefetch && isUsingApp(), hasReturned => {
    if (hasReturned && auth.signedIn) void refetchNeeded.trigger()
  })

  // The new page may have been opened while offline, so it must refetch without delay.
  router.afterEach((to, from) => { if (to.path !== from.path) reconnect.resetBackoff() })

  refetchNeeded.on(function refetchBooksAndReader() {
    void booksChanged.trigger()
    auth.refetch().catch(ignoreApiError)
  })
}
