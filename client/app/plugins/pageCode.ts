import { isMissingCode } from '@/app/missingCode'
import { ApiError } from '@/core/api'
import { router } from '@/router'
import { useUiStore } from '@/stores/ui'

const storageKey = 'ruvo.reloadedAt'
const patience = 10_000

/** Deals with pages whose code can't be fetched when they are first opened. */
export function pageCode() {
  const ui = useUiStore()

  router.onError((fault, to) => {
    if (!isMissingCode(fault)) return
    // An updated server no longer has the pages of the build that runs here: the app starts anew at the page wanted.
    if (navigator.onLine && !justReloaded()) window.location.assign(to.fullPath)
    else ui.apiError(new ApiError(0, 'offline'))
  })
}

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
