import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { changeSaved } from '@/core/api'
import { closeStream, connectStream, onOtherDeviceChange, onStreamRefresh } from '@/core/liveStream'
import { router } from '@/router'
import { navTabOf } from '@/router/tabs'
import { useAuthStore } from '@/stores/auth'
import { refetchNeeded } from '@/stores/events'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'

/** Changes within this time cause only one refetch, since pages refetch everything that they show. */
const batchMs = 1000
/** Minimum time between refetches, so that slow pages can finish loading and the server's rate limit isn't reached. */
const minIntervalMs = 5000

/** Keeps the number of invitations up to date, and reports changes in other windows and on other devices. */
export function live() {
  const auth = useAuthStore()
  watchChangesElsewhere()
  watch(() => auth.me?.id, (id, previousId) => {
    if (previousId) closeStream()
    if (id) void connectStream()
  })
  keepInvitesUpToDate()
}

function keepInvitesUpToDate() {
  const auth = useAuthStore()
  const social = useSocialStore()
  const refreshInvites = () => { if (auth.signedIn) void social.loadInvites() }
  watch([() => auth.me?.id, () => navTabOf(router.currentRoute.value.path)], refreshInvites, { immediate: true })
  onStreamRefresh(refreshInvites)
  // This event also fires when the reader or the connection is back.
  refetchNeeded.on(refreshInvites)
}

/** Receives changes in other windows through a broadcast channel, and those on other devices through the stream. */
function watchChangesElsewhere() {
  const auth = useAuthStore()
  const ui = useUiStore()

  let refetchedAt = 0
  refetchNeeded.on(() => { refetchedAt = Date.now() })
  const nextDelayMs = () => Math.max(batchMs, refetchedAt + minIntervalMs - Date.now())

  const { isPending, start } = useTimeoutFn(() => {
    // Pages refetch anyway when the reader or the connection is back.
    if (auth.signedIn && ui.online && !document.hidden) void refetchNeeded.trigger()
  }, nextDelayMs, { immediate: false })
  const scheduleRefetch = () => { if (!isPending.value) start() }

  const otherWindows = new BroadcastChannel('ruvo.changes')
  otherWindows.onmessage = scheduleRefetch
  changeSaved.on(() => otherWindows.postMessage(null))
  onOtherDeviceChange(scheduleRefetch)
}
