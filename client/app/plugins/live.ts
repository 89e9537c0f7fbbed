import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { changeSaved } from '@/core/api'
import { closeStream, connectStream, onOtherDeviceChange, onStreamRefresh } from '@/core/liveStream'
import { router } from '@/router'
import { navTabOf } from '@/router/tabs'
import { useAuthStore } from '@/stores/auth'
import { changedElsewhere } from '@/stores/events'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'

/** What changes within this time is told as one, in milliseconds: pages ask for all that they show. */
const batchMs = 1000
/** So long they are left to it: told all the time, slow ones would never come to an end, and busy ones be refused. */
const minIntervalMs = 5000

/** Keeps fresh what the app shows on every page, and lets pages know of changes made elsewhere. */
export function live() {
  const auth = useAuthStore()
  const social = useSocialStore()
  const readerId = () => auth.me?.id
  watchChangesElsewhere()

  // Nobody hears what the former reader's friends do.
  watch(readerId, (id, previousId) => {
    if (previousId) closeStream()
    if (id) void connectStream()
  })

  const refreshInvites = () => { if (auth.signedIn) void social.loadInvites() }
  watch([readerId, () => navTabOf(router.currentRoute.value.path)], refreshInvites, { immediate: true })
  onStreamRefresh(refreshInvites)
  // Also when the reader comes back, or the connection.
  changedElsewhere.on(refreshInvites)
}

/** Windows of one browser tell one another of a change; other devices hear it from the server, where they listen. */
function watchChangesElsewhere() {
  const auth = useAuthStore()
  const ui = useUiStore()

  let refetchedAt = 0
  changedElsewhere.on(() => { refetchedAt = Date.now() })
  const nextDelayMs = () => Math.max(batchMs, refetchedAt + minIntervalMs - Date.now())

  const { isPending, start } = useTimeoutFn(() => {
    // Without a reader or a connection there is time until they come back.
    if (auth.signedIn && ui.online && !document.hidden) void changedElsewhere.trigger()
  }, nextDelayMs, { immediate: false })
  const scheduleRefetch = () => { if (!isPending.value) start() }

  const otherWindows = new BroadcastChannel('ruvo.changes')
  otherWindows.onmessage = scheduleRefetch
  changeSaved.on(() => otherWindows.postMessage(null))
  onOtherDeviceChange(scheduleRefetch)
}
