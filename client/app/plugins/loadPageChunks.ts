import { shallowRef } from 'vue'
import { START_LOCATION } from 'vue-router'
import { loadPage } from '@/app/launch/loadPages'
import { runWhenIdle } from '@/app/launch/whenIdle'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { isChunkLoadError } from '@/core/chunkLoadError'
import { router } from '@/router'
import { useUiStore } from '@/stores/ui'
import { retryWhenOnline } from './retryWhenOnline'

const storageKey = 'ruvo.restart'
const timeoutMs = 10_000
/** Minimum time between the first two restarts of the app. It doubles whenever a restart hasn't helped. */
const firstDelayMs = 10_000
/** A restart hasn't helped if another one is needed within this multiple of its delay. */
const failedWithinDelays = 3

/** Preloads the code of the pages that the reader may open next, and restarts the app if code is missing. */
export function loadPageChunks() {
  const ui = useUiStore()
  router.afterEach(({ meta: { prefetch = [] } }) => {
    void runWhenIdle([prefetch].flat().map(path => () => loadPage(path)))
  })

  /** Path of the last page that failed to load. */
  const failedPath = shallowRef('')
  router.onError(async (error, to) => {
    if (!isChunkLoadError(error)) return
    if (await restartAppIfNeeded(to.fullPath)) return
    ui.apiError(new ApiError(0, 'offline'))
    failedPath.value = to.fullPath
  })
  // If the first page failed to load, there is nothing on the screen to press, so retry automatically.
  const failedFirstPath = () => router.currentRoute.value === START_LOCATION && failedPath.value
  retryWhenOnline(failedFirstPath, restartAppIfNeeded)
}

/**
 * Reloads the app at the given page, because an updated server no longer has the chunks of this build. The delay
 * between restarts doubles if they don't help. Returns false if a restart is needed, but isn't possible now.
 */
async function restartAppIfNeeded(path: string): Promise<boolean> {
  const { path: currentPath } = router.currentRoute.value
  try {
    const lastRestart = sessionStorage.getItem(storageKey)
    const [restartedAt = 0, delayMs = 0] = JSON.parse(lastRestart ?? '[]') as number[]
    const elapsedMs = Date.now() - restartedAt
    if (elapsedMs < delayMs) return false
    // If the server can't be reached, the browser would replace the app with its own error page.
    if (!await isServerReachable()) return false
    // In the meantime, another call may have restarted the app, or the reader may have opened another page.
    const hasRestarted = sessionStorage.getItem(storageKey) !== lastRestart
    const hasOpenedOtherPage = router.currentRoute.value.path !== currentPath
    if (hasRestarted || hasOpenedOtherPage) return true
    const hasLastRestartFailed = elapsedMs < failedWithinDelays * delayMs
    const nextDelayMs = hasLastRestartFailed ? 2 * delayMs : firstDelayMs
    sessionStorage.setItem(storageKey, JSON.stringify([Date.now(), nextDelayMs]))
  } catch {
    return false
  }
  window.location.assign(path)
  return true
}

const isServerReachable = () => call('GET /version', { survivesSignOut: true, timeoutMs }).then(() => true, () => false)
