import { nextTick } from 'vue'
import { START_LOCATION } from 'vue-router'
import { focusPageHeading } from '@/components/layout/focus'
import { router } from '@/router'

/** So long, in milliseconds, a page may take to show the link by which it was left. */
const timeoutMs = 1500

/** The focus leaves with the page that had it, and goes to the next one: on the way back to where it came from. */
export function restoreFocus() {
  let isHistoryNavigation = false
  router.options.history.listen(() => { isHistoryNavigation = true })
  let stopWaiting = () => {}
  /** Of several links to the same page, the one by which it was opened. */
  const openedLinkIndexes = new Map<string, number>()

  router.afterEach(async (to, from, failure) => {
    const wasHistoryNavigation = isHistoryNavigation
    isHistoryNavigation = false
    if (failure || from === START_LOCATION || to.path === from.path) return
    stopWaiting()
    // The page that is left still stands.
    openedLinkIndexes.set(`${from.path} ${to.path}`, linksTo(to.path).findIndex(link => link === document.activeElement))
    const tabListLabel = document.activeElement?.closest('[role=tablist]')?.getAttribute('aria-label')
    await nextTick()
    if (tabListLabel) selectedTabIn(tabListLabel)?.focus({ preventScroll: true })
    if (wasHistoryNavigation) {
      const linkIndex = openedLinkIndexes.get(`${to.path} ${from.path}`)
      if (!focusLinkTo(from.path, linkIndex)) stopWaiting = waitForLinkTo(from.path, linkIndex)
    }
    void focusPageHeading()
  })
}

/** Where each tab is a page of its own, whoever has chosen one goes on at it, and hears what is shown now. */
const selectedTabIn = (tabListLabel: string) => document.querySelector<HTMLElement>(
  `main:not([inert], [inert] *) [role=tablist][aria-label="${CSS.escape(tabListLabel)}"] [aria-selected=true]`)

const linksTo = (path: string) =>
  [...document.querySelectorAll<HTMLElement>('main:not([inert], [inert] *) a[href]')]
    .filter(link => link.getAttribute('href')?.split('?')[0] === path)

/** Yields whether there is one. */
function focusLinkTo(path: string, linkIndex = 0): boolean {
  const links = linksTo(path)
  const link = links[linkIndex] ?? links[0]
  // Whatever took the focus on the new page keeps it.
  if (link && document.activeElement?.matches('body, main, h1, [inert] *')) link.focus({ preventScroll: true })
  return !!link
}

function waitForLinkTo(path: string, linkIndex?: number) {
  const observer = new MutationObserver(() => { if (focusLinkTo(path, linkIndex)) stop() })
  const stop = () => observer.disconnect()
  observer.observe(document.body, { childList: true, subtree: true })
  setTimeout(stop, timeoutMs)
  return stop
}
