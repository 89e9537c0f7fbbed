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
/** Minimum time between the first two restarts. It doubles after each further one. */
const firstDelayMs = 10_000

/** Preloads the code of likely next pages, and handles pages whose code fails to load. */
export function loadPageChunks() {
  const ui = useUiStore()
  /** Path of the last page that failed to load. */
  const failedPath = shallowRef('')

  router.afterEach(({ meta: { prefetch = [] } }) => {
    const nextPaths = [prefetch].flat()
    void runWhenIdle(nextPaths.map(path => () => loadPage(path)))
  })

  router.onError(async (error, to) => {
    if (!isChunkLoadError(error)) return
    const isRestarting = await restartApp(to.fullPath)
    if (isRestarting) return
    ui.apiError(new ApiError(0, 'offline'))
    failedPath.value = to.fullPath
  })
  // If the first page failed to load, there is nothing on the screen to press, so retry automatically.
  retryWhenOnline(() => router.currentRoute.value === START_LOCATION && failedPath.value, restartApp)
}

/**
 * Reloads the app at the given page, because an updated server no longer has the chunks of this build. The delay
 * between restarts doubles if they don't help. Returns false if a restart isn't possible now.
 */
async function restartApp(path: string): Promise<boolean> {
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
    if (hasRestarted || router.currentRoute.value.path !== currentPath) return true
    const hasLastRestartFailed = elapsedMs < 3 * delayMs
    const nextDelayMs = hasLastRestartFailed ? 2 * delayMs : firstDelayMs
    sessionStorage.setItem(storageKey, JSON.stringify([Date.now(), nextDelayMs]))
  } catch {
    return false
  }
  window.location.assign(path)
  return true
}

const isServerReachable = () => call('GET /version', { survivesSignOut: true, timeoutMs }).then(() => true, () => false)
