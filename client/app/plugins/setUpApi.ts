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
const minOnlineIntervalMs = 5000

/** Configures the API, compares its version with the app's, and tracks whether the app is online. */
export function setUpApi() {
  const { apiBase, build } = runtimeConfig().public
  setApiBase(apiBase)
  setNativeClient(isNative())
  void useBuildStore().load(build)
  trackOnlineState()
  pollServerWhileOffline()
}

/** Browsers fire no `online` event if only a request failed, so responses must show that the app is online again. */
function trackOnlineState() {
  const ui = useUiStore()
  let onlineSince = -Infinity
  const msUntilNextReconnect = () => Math.max(0, onlineSince + minOnlineIntervalMs - performance.now())
  function setOnline() {
    if (ui.online || !navigator.onLine) return
    onlineSince = performance.now()
    ui.online = true
  }
  const { isPending, start, stop } = useTimeoutFn(setOnline, msUntilNextReconnect, { immediate: false })
  networkFailed.on(() => {
    stop()
    ui.online = false
  })
  serverResponded.on(() => {
    if (ui.online || isPending.value) return
    // If a response arrives too early, go online later without waiting for another one.
    if (msUntilNextReconnect() > 0) start()
    else setOnline()
  })
  window.addEventListener('online', () => {
    ui.online = true
    void onlineAgain.trigger()
  })
  window.addEventListener('offline', () => { ui.online = false })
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
