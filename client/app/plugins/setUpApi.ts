import { useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { networkFailed, onlineAgain, serverResponded, setApiBase, setNativeClient } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { isNative } from '@/core/platform'
import { runtimeConfig } from '@/core/runtimeConfig'
import { useBuildStore } from '@/stores/build'
import { useUiStore } from '@/stores/ui'

const pollIntervalMs = 5000
/** Minimum time between reconnects. Each one reloads failed images, which would never end on an unstable connection. */
const minReconnectIntervalMs = 5000

/** Configures the API, compares its version with the app's, and tracks whether the app is online. */
export function setUpApi() {
  const { apiBase, build } = runtimeConfig().public
  setApiBase(apiBase)
  setNativeClient(isNative())
  void useBuildStore().load(build)
  trackConnection()
  pollServerWhileOffline()
}

/** Tracks the connection. Browsers fire no `online` event after a mere request failure, so a response counts, too. */
function trackConnection() {
  const ui = useUiStore()
  window.addEventListener('online', () => {
    ui.online = true
    void onlineAgain.trigger()
  })
  window.addEventListener('offline', () => { ui.online = false })

  let markedOnlineAt = -Infinity
  const remainingDelayMs = () => Math.max(0, markedOnlineAt + minReconnectIntervalMs - performance.now())
  function markOnline() {
    if (ui.online || !navigator.onLine) return
    markedOnlineAt = performance.now()
    ui.online = true
  }
  const markOnlineTimer = useTimeoutFn(markOnline, remainingDelayMs, { immediate: false })
  networkFailed.on(() => {
    markOnlineTimer.stop()
    ui.online = false
  })
  serverResponded.on(() => {
    if (ui.online || markOnlineTimer.isPending.value) return
    // If a response arrives too early, mark the app as online later without waiting for another one.
    if (remainingDelayMs() > 0) markOnlineTimer.start()
    else markOnline()
  })
}

/** Without these requests, the app would stay offline while the reader does nothing. */
function pollServerWhileOffline() {
  const ui = useUiStore()
  useIntervalFn(() => {
    if (!ui.online && navigator.onLine && !document.hidden) {
      call('GET /version', { survivesSignOut: true, timeoutMs: 2 * pollIntervalMs }).catch(ignoreApiError)
    }
  }, pollIntervalMs)
}
