import { nextTick } from 'vue'
import { START_LOCATION } from 'vue-router'
import { focusPageName } from '@/components/layout/lostFocus'
import { router } from '@/router'

/** So long, in milliseconds, a page may take to show the link by which it was left. */
const patience = 1500

/** The focus leaves with the page that had it, and goes to the next one: on the way back to where it came from. */
export function pageFocus() {
  let returns = false
  router.options.history.listen(() => { returns = true })
  let stopWaiting = () => {}

  router.afterEach(async (to, from, failure) => {
    const isReturn = returns
    returns = false
    if (failure || from === START_LOCATION || to.path === from.path) return
    stopWaiting()
    if (isReturn) {
      await nextTick()
      if (!focusLinkTo(from.path)) stopWaiting = waitForLinkTo(from.path)
    }
    void focusPageName()
  })
}

/** Yields whether there is one. */
function focusLinkTo(path: string): boolean {
  const links = document.querySelectorAll<HTMLElement>('main:not([inert], [inert] *) a[href]')
  const link = [...links].find(each => each.getAttribute('href')?.split('?')[0] === path)
  // Whatever took the focus on the new page keeps it.
  if (link && document.activeElement?.matches('body, main, h1, [inert] *')) link.focus({ preventScroll: true })
  return !!link
}

function waitForLinkTo(path: string) {
  const observer = new MutationObserver(() => { if (focusLinkTo(path)) stop() })
  const stop = () => observer.disconnect()
  observer.observe(document.body, { childList: true, subtree: true })
  setTimeout(stop, patience)
  return stop
}
