import { nextTick } from 'vue'
import { router } from '@/router'
import { readerChanged } from '@/stores/events'

interface ScrollPosition {
  /** The first class of the scrolled element. Further classes may depend on its state. */
  className: string
  /** The element's index among all elements with this class. */
  index: number
  /** The element's `data-list`, which names its content. If that has changed, the position isn't restored. */
  list?: string
  top: number
  /** Horizontal position, only for rows of books. Other elements, such as bookcases, restore it themselves. */
  left: number
}

/** Time that a page has to render enough content to scroll to its old position. */
const timeoutMs = 1500

/** Restores the scroll positions of a page when the reader goes back to it. */
export function restoreScroll() {
  const scrolledElements = new Set<Element>()
  const savedPositions = new Map<string, ScrollPosition[]>()
  let currentEntryKey = historyEntryKey()
  let isHistoryNavigation = false
  let restoration = new AbortController()

  document.addEventListener('scroll', ({ target }) => {
    if (target instanceof Element) scrolledElements.add(target)
  }, { capture: true, passive: true })
  router.options.history.listen(() => { isHistoryNavigation = true })
  readerChanged.on(() => savedPositions.clear())

  // The new page hasn't been rendered, so the positions are still those of the old one.
  router.afterEach(async (to, from, failure) => {
    const wasHistoryNavigation = isHistoryNavigation
    isHistoryNavigation = false
    if (failure) return
    const positionsToRestore = wasHistoryNavigation && savedPositions.get(historyEntryKey())
    savedPositions.set(currentEntryKey, [...scrolledElements].filter(isOnPage).map(positionOf))
    currentEntryKey = historyEntryKey()
    if (to.path === from.path) return

    scrolledElements.clear()
    restoration.abort()
    restoration = new AbortController()
    const { signal } = restoration
    await nextTick()
    // In low windows, the stage scrolls instead of the page, and is kept between pages.
    document.querySelector('.frame > .stage')?.scrollTo({ top: 0, behavior: 'instant' })
    if (positionsToRestore) restorePositions(positionsToRestore, signal)
  })
}

const historyEntryKey = () => `${(history.state as { position?: number } | null)?.position} ${location.pathname}`

/** Excludes pages that are being left, and sheets, which are closed when the reader comes back. */
const isOnPage = (element: Element) => element.isConnected && !element.closest('[role="dialog"], [inert]')

const listKeyOf = (element: Element) => element.getAttribute('data-list') ?? undefined
const elementsOnPage = (className: string) => [...document.getElementsByClassName(className)].filter(isOnPage)

function positionOf(element: Element): ScrollPosition {
  const className = element.classList[0] ?? ''
  return {
    className,
    index: elementsOnPage(className).indexOf(element),
    list: listKeyOf(element),
    top: element.scrollTop,
    left: element.matches('.sideways') ? element.scrollLeft : 0,
  }
}

/** Scrolls on each frame until all positions are reached, the time is up or the reader interacts with the page. */
function restorePositions(positions: ScrollPosition[], signal: AbortSignal) {
  const deadline = performance.now() + timeoutMs
  let hasInteracted = false
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    window.addEventListener(type, () => { hasInteracted = true }, { once: true, capture: true, passive: true, signal })
  }

  function scrollOnEachFrame() {
    if (hasInteracted || signal.aborted) return
    const unreachedPositions = positions.filter(position => !scrollToPosition(position))
    if (unreachedPositions.length && performance.now() < deadline) requestAnimationFrame(scrollOnEachFrame)
  }
  scrollOnEachFrame()
}

/** Returns true if the element is at its position, or if its content has changed. */
function scrollToPosition({ className, index, list, top, left }: ScrollPosition): boolean {
  const element = elementsOnPage(className)[index]
  const hasOtherContent = element && listKeyOf(element) !== list
  if (hasOtherContent) return true
  element?.scrollTo({ top, left: left || undefined, behavior: 'instant' })
  const remainingDistance = Math.max(top - (element?.scrollTop ?? 0), left - (element?.scrollLeft ?? 0))
  return remainingDistance <= 1
}
