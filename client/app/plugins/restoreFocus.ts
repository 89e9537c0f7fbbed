import { nextTick } from 'vue'
import { START_LOCATION } from 'vue-router'
import { focusPageHeading } from '@/components/layout/focus'
import { router } from '@/router'

/** Time that a page has to render the link that should get the focus. */
const timeoutMs = 1500

/** Moves the focus to each new page or, when the reader goes back, to the link that they had followed. */
export function restoreFocus() {
  let isHistoryNavigation = false
  router.options.history.listen(() => { isHistoryNavigation = true })
  let stopWaiting = () => {}
  /** The index of the link that opened a page, among all links to that page. */
  const openedLinkIndexes = new Map<string, number>()

  router.afterEach(async (to, from, failure) => {
    const wasHistoryNavigation = isHistoryNavigation
    isHistoryNavigation = false
    if (failure || from === START_LOCATION || to.path === from.path) return
    stopWaiting()
    // The previous page is still in the document.
    const linkIndex = linksTo(to.path).findIndex(link => link === document.activeElement)
    openedLinkIndexes.set(`${from.path} ${to.path}`, linkIndex)
    const focusedTabListLabel = document.activeElement?.closest('[role=tablist]')?.getAttribute('aria-label')
    await nextTick()
    // The tab takes precedence over the link, and the link over the heading, even if the link appears only later.
    if (focusedTabListLabel) selectedTabIn(focusedTabListLabel)?.focus({ preventScroll: true })
    if (wasHistoryNavigation) focusOpenedLink(to.path, from.path)
    void focusPageHeading()
  })

  function focusOpenedLink(page: string, openedPage: string) {
    const linkIndex = openedLinkIndexes.get(`${page} ${openedPage}`)
    const hasFocusedLink = focusLinkTo(openedPage, linkIndex)
    if (!hasFocusedLink) stopWaiting = waitForLinkTo(openedPage, linkIndex)
  }
}

/** Finds the selected tab of a tab list whose tabs are separate pages, so that it keeps the focus. */
const selectedTabIn = (tabListLabel: string) => document.querySelector<HTMLElement>(
  `main:not([inert], [inert] *) [role=tablist][aria-label="${CSS.escape(tabListLabel)}"] [aria-selected=true]`)

const linksTo = (path: string) =>
  [...document.querySelectorAll<HTMLElement>('main:not([inert], [inert] *) a[href]')]
    .filter(link => link.getAttribute('href')?.split('?')[0] === path)

/** Focuses a link unless the page already has the focus. Returns whether the page has a link to this path. */
function focusLinkTo(path: string, linkIndex = 0): boolean {
  const links = linksTo(path)
  const link = links[linkIndex] ?? links[0]
  // Don't take the focus from an element of the new page.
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
