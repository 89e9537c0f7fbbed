import { nextTick } from 'vue'
import { START_LOCATION } from 'vue-router'
import { focusPageHeading } from '@/components/layout/focus'
import { router } from '@/router'

/** So long, in milliseconds, a page may take to show the link by which it was left. */
const timeoutMs = 1500

/** The focus leaves with the page that had it, and goes to the next one: on the way back to where it came from. */
export function restoreFocus() {
  let returns = false
  router.options.history.listen(() => { returns = true })
  let stopWaiting = () => {}
  /** Of several links to the same page, the one by which it was opened. */
  const pressed = new Map<string, number>()

  router.afterEach(async (to, from, failure) => {
    const isReturn = returns
    returns = false
    if (failure || from === START_LOCATION || to.path === from.path) return
    stopWaiting()
    // The page that is left still stands.
    pressed.set(`${from.path} ${to.path}`, linksTo(to.path).findIndex(link => link === document.activeElement))
    const tabs = document.activeElement?.closest('[role=tablist]')?.getAttribute('aria-label')
    await nextTick()
    if (tabs) chosenOf(tabs)?.focus({ preventScroll: true })
    if (isReturn) {
      const nth = pressed.get(`${to.path} ${from.path}`)
      if (!focusLinkTo(from.path, nth)) stopWaiting = waitForLinkTo(from.path, nth)
    }
    void focusPageHeading()
  })
}

/** Where each tab is a page of its own, whoever has chosen one goes on at it, and hears what is shown now. */
const chosenOf = (tabs: string) => document.querySelector<HTMLElement>(
  `main:not([inert], [inert] *) [role=tablist][aria-label="${CSS.escape(tabs)}"] [aria-selected=true]`)

const linksTo = (path: string) =>
  [...document.querySelectorAll<HTMLElement>('main:not([inert], [inert] *) a[href]')]
    .filter(link => link.getAttribute('href')?.split('?')[0] === path)

/** Yields whether there is one. */
function focusLinkTo(path: string, nth = 0): boolean {
  const links = linksTo(path)
  const link = links[nth] ?? links[0]
  // Whatever took the focus on the new page keeps it.
  if (link && document.activeElement?.matches('body, main, h1, [inert] *')) link.focus({ preventScroll: true })
  return !!link
}

function waitForLinkTo(path: string, nth?: number) {
  const observer = new MutationObserver(() => { if (focusLinkTo(path, nth)) stop() })
  const stop = () => observer.disconnect()
  observer.observe(document.body, { childList: true, subtree: true })
  setTimeout(stop, timeoutMs)
  return stop
}
