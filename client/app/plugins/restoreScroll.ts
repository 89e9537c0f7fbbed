import { nextTick } from 'vue'
import { router } from '@/router'
import { readerChanged } from '@/stores/events'

interface ScrollPosition {
  /** The first class of what was scrolled; any other may tell of a state. */
  className: string
  /** Which one of those that have the class. */
  index: number
  /** What a list held, as it says in `data-list`: at the same height of another one stands another thing. */
  list?: string
  top: number
  /** Of a row of books. Others that scroll sideways, such as cases, know by themselves where they were. */
  left: number
}

/** How long a page may take to be as high again as it was, in milliseconds. */
const timeoutMs = 1500

/** Whoever turns back finds each page where they left it. */
export function restoreScroll() {
  const scrolledElements = new Set<Element>()
  const savedPositions = new Map<string, ScrollPosition[]>()
  let currentEntry = historyEntry()
  let isHistoryNavigation = false
  let restoration = new AbortController()

  document.addEventListener('scroll', ({ target }) => {
    if (target instanceof Element) scrolledElements.add(target)
  }, { capture: true, passive: true })
  router.options.history.listen(() => { isHistoryNavigation = true })
  readerChanged.on(() => savedPositions.clear())

  // The new page isn't drawn yet: the old one still stands as the reader left it.
  router.afterEach(async (to, from, failure) => {
    const positions = isHistoryNavigation && !failure && savedPositions.get(historyEntry())
    isHistoryNavigation = false
    if (failure) return
    savedPositions.set(currentEntry, [...scrolledElements].filter(isOnPage).map(positionOf))
    currentEntry = historyEntry()
    if (to.path === from.path) return

    scrolledElements.clear()
    restoration.abort()
    restoration = new AbortController()
    const { signal } = restoration
    await nextTick()
    // In low windows it is what scrolls, and stays from page to page.
    document.querySelector('.frame > .stage')?.scrollTo({ top: 0, behavior: 'instant' })
    if (positions) restorePositions(positions, signal)
  })
}

const historyEntry = () => `${(history.state as { position?: number } | null)?.position} ${location.pathname}`

/** Sheets are gone when the reader comes back, and a page that turns away is only a picture. */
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

/** Goes on until the page has all it had, or the reader does something else. */
function restorePositions(positions: ScrollPosition[], signal: AbortSignal) {
  const deadline = performance.now() + timeoutMs
  let hasInteracted = false
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    window.addEventListener(type, () => { hasInteracted = true }, { once: true, capture: true, passive: true, signal })
  }

  function scroll() {
    if (hasInteracted || signal.aborted) return
    const missing = positions.filter(({ className, index, list, top, left }) => {
      const element = elementsOnPage(className)[index]
      if (element && listKeyOf(element) !== list) return false
      element?.scrollTo({ top, left: left || undefined, behavior: 'instant' })
      return Math.max(top - (element?.scrollTop ?? 0), left - (element?.scrollLeft ?? 0)) > 1
    })
    if (missing.length && performance.now() < deadline) requestAnimationFrame(scroll)
  }
  scroll()
}
