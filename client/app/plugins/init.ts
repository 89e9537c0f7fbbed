import { useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { networkFailed, onlineAgain, serverResponded, setApiBase, setNativeClient } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { isNative } from '@/core/platform'
import { runtimeConfig } from '@/core/runtimeConfig'
import { useBuildStore } from '@/stores/build'
import { useUiStore } from '@/stores/ui'

const pollIntervalMs = 5000
/** With the connection, lost pictures are asked for anew: on a line that loses some of them, ever more without end. */
const minOnlineIntervalMs = 5000

/** Where the server is, whether it speaks our language, and whether we are online. */
export function init() {
  const { apiBase, build } = runtimeConfig().public
  setApiBase(apiBase)
  setNativeClient(isNative())
  void useBuildStore().load(build)

  const ui = useUiStore()
  // A browser that never lost its network never says that it is back, though one call got no answer.
  let onlineSince = -Infinity
  const remainingDelayMs = () => Math.max(0, onlineSince + minOnlineIntervalMs - performance.now())
  function setOnline() {
    if (ui.online || !navigator.onLine) return
    onlineSince = performance.now()
    ui.online = true
  }
  const { isPending, start, stop } = useTimeoutFn(setOnline, remainingDelayMs, { immediate: false })
  networkFailed.on(() => {
    stop()
    ui.online = false
  })
  serverResponded.on(() => {
    if (ui.online || isPending.value) return
    // What is answered too early counts when its time has come: the next call may be long in coming.
    if (remainingDelayMs() > 0) start()
    else setOnline()
  })
  window.addEventListener('online', () => {
    ui.online = true
    void onlineAgain.trigger()
  })
  window.addEventListener('offline', () => { ui.online = false })
  // While a reader only waits for the connection, nothing else asks the server whether it is back.
  useIntervalFn(() => {
    if (!ui.online && navigator.onLine && !document.hidden) {
      call('GET /version', { survivesSignOut: true, timeoutMs: 2 * pollIntervalMs }).catch(ignoreApiError)
    }
  }, pollIntervalMs)
}
