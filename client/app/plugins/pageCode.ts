import { router } from '@/router'

const storageKey = 'ruvo.reloadedAt'
const patience = 10_000

/** An updated server no longer has the pages of the build that runs here: the app starts anew at the page wanted. */
export function pageCode() {
  let missing: unknown
  window.addEventListener('vite:preloadError', ({ payload }) => { missing = payload })

  router.onError((fault, to) => {
    if (fault === missing && navigator.onLine && !justReloaded()) window.location.assign(to.fullPath)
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
