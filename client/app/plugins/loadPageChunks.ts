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
/** The pause after the first restart, which doubles from then on. */
const firstDelayMs = 10_000

/** Fetches the code of pages ahead of time where the way leads on, and deals with code that can't be fetched. */
export function loadPageChunks() {
  const ui = useUiStore()
  /** The page that was last led to in vain. */
  const failedPath = shallowRef('')

  router.afterEach(({ meta: { prefetch: next = [] } }) => {
    void runWhenIdle([next].flat().map(path => () => loadPage(path)))
  })

  router.onError(async (error, to) => {
    if (!isChunkLoadError(error) || await restartApp(to.fullPath)) return
    ui.apiError(new ApiError(0, 'offline'))
    failedPath.value = to.fullPath
  })
  // Whoever has no page yet can't press anything again.
  retryWhenOnline(() => router.currentRoute.value === START_LOCATION && failedPath.value, restartApp)
}

/**
 * An updated server no longer has the pages of the build that runs here: the app starts anew at the page wanted. Where
 * that doesn't help, it waits twice as long each time before it tries again. Yields false while there is no way.
 */
async function restartApp(path: string): Promise<boolean> {
  const { path: currentPath } = router.currentRoute.value
  try {
    const lastRestart = sessionStorage.getItem(storageKey)
    const [restartedAt = 0, delayMs = 0] = JSON.parse(lastRestart ?? '[]') as number[]
    const elapsedMs = Date.now() - restartedAt
    // Without a server, the browser would put a page of its own in the app's place.
    if (elapsedMs < delayMs || !await isServerReachable()) return false
    // Several may have waited for that, and the reader may have gone elsewhere meanwhile.
    const hasRestarted = sessionStorage.getItem(storageKey) !== lastRestart
    if (hasRestarted || router.currentRoute.value.path !== currentPath) return true
    const nextDelayMs = elapsedMs < 3 * delayMs ? 2 * delayMs : firstDelayMs
    sessionStorage.setItem(storageKey, JSON.stringify([Date.now(), nextDelayMs]))
  } catch {
    return false
  }
  window.location.assign(path)
  return true
}

const isServerReachable = () => call('GET /version', { survivesSignOut: true, timeoutMs }).then(() => true, () => false)
