import { loadPage } from '@/app/launch/loadPages'
import { runWhenIdle } from '@/app/launch/whenIdle'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { isMissingCode } from '@/core/missingCode'
import { router } from '@/router'
import { useUiStore } from '@/stores/ui'

const storageKey = 'ruvo.reloadedAt'
const patience = 10_000

/** Fetches the code of pages ahead of time where the way leads on, and deals with code that can't be fetched. */
export function pageCode() {
  const ui = useUiStore()

  router.afterEach(({ meta: { next = [] } }) => {
    void runWhenIdle([next].flat().map(path => () => loadPage(path)))
  })

  router.onError(async (fault, to) => {
    if (!isMissingCode(fault)) return
    // An updated server no longer has the pages of the build that runs here: the app starts anew at the page wanted.
    // Without a server, the browser would put a page of its own in the app's place.
    if (await isServerThere() && !justReloaded()) window.location.assign(to.fullPath)
    else ui.apiError(new ApiError(0, 'offline'))
  })
}

const isServerThere = () => call('GET /version', { anyReader: true, patience }).then(() => true, () => false)

/** Where starting anew doesn't help, it isn't tried over and over. */
function justReloaded(): boolean {
  try {
    const last = Number(sessionStorage.getItem(storageKey))
    sessionStorage.setItem(storageKey, `${Date.now()}`)
    return Date.now() - last < patience
  } catch {
    return true
  }
}
