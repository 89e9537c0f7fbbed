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
const firstPauseMs = 10_000

/** Fetches the code of pages ahead of time where the way leads on, and deals with code that can't be fetched. */
export function loadPageChunks() {
  const ui = useUiStore()
  /** The page that was last led to in vain. */
  const wanted = shallowRef('')

  router.afterEach(({ meta: { prefetch: next = [] } }) => {
    void runWhenIdle([next].flat().map(path => () => loadPage(path)))
  })

  router.onError(async (fault, to) => {
    if (!isChunkLoadError(fault) || await startAnew(to.fullPath)) return
    ui.apiError(new ApiError(0, 'offline'))
    wanted.value = to.fullPath
  })
  // Whoever has no page yet can't press anything again.
  retryWhenOnline(() => router.currentRoute.value === START_LOCATION && wanted.value, startAnew)
}

/**
 * An updated server no longer has the pages of the build that runs here: the app starts anew at the page wanted. Where
 * that doesn't help, it waits twice as long each time before it tries again. Yields false while there is no way.
 */
async function startAnew(path: string): Promise<boolean> {
  const { path: page } = router.currentRoute.value
  try {
    const restart = sessionStorage.getItem(storageKey)
    const [last = 0, pause = 0] = JSON.parse(restart ?? '[]') as number[]
    const passed = Date.now() - last
    // Without a server, the browser would put a page of its own in the app's place.
    if (passed < pause || !await isServerThere()) return false
    // Several may have waited for that, and the reader may have gone elsewhere meanwhile.
    if (sessionStorage.getItem(storageKey) !== restart || router.currentRoute.value.path !== page) return true
    const next = passed < 3 * pause ? 2 * pause : firstPauseMs
    sessionStorage.setItem(storageKey, JSON.stringify([Date.now(), next]))
  } catch {
    return false
  }
  window.location.assign(path)
  return true
}

const isServerThere = () => call('GET /version', { survivesSignOut: true, timeoutMs }).then(() => true, () => false)
