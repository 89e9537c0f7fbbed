import { nextTick } from 'vue'
import { router } from '@/router'
import { readerChanged } from '@/stores/events'

interface Place {
  /** The first class of what was scrolled; any other may tell of a state. */
  part: string
  /** Which one of those that have the class. */
  nth: number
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
  const scrolled = new Set<Element>()
  const left = new Map<string, Place[]>()
  let here = historyEntry()
  let returns = false
  let returning = new AbortController()

  document.addEventListener('scroll', ({ target }) => {
    if (target instanceof Element) scrolled.add(target)
  }, { capture: true, passive: true })
  router.options.history.listen(() => { returns = true })
  readerChanged.on(() => left.clear())

  // The new page isn't drawn yet: the old one still stands as the reader left it.
  router.afterEach(async (to, from, failure) => {
    const places = returns && !failure && left.get(historyEntry())
    returns = false
    if (failure) return
    left.set(here, [...scrolled].filter(isOnPage).map(placeOf))
    here = historyEntry()
    if (to.path === from.path) return

    scrolled.clear()
    returning.abort()
    returning = new AbortController()
    const { signal } = returning
    await nextTick()
    // In low windows it is what scrolls, and stays from page to page.
    document.querySelector('.frame > .stage')?.scrollTo({ top: 0, behavior: 'instant' })
    if (places) scrollTo(places, signal)
  })
}

const historyEntry = () => `${(history.state as { position?: number } | null)?.position} ${location.pathname}`

/** Sheets are gone when the reader comes back, and a page that turns away is only a picture. */
const isOnPage = (element: Element) => element.isConnected && !element.closest('[role="dialog"], [inert]')

const listIn = (element: Element) => element.getAttribute('data-list') ?? undefined
const partsOnPage = (part: string) => [...document.getElementsByClassName(part)].filter(isOnPage)

function placeOf(element: Element): Place {
  const part = element.classList[0] ?? ''
  return {
    part,
    nth: partsOnPage(part).indexOf(element),
    list: listIn(element),
    top: element.scrollTop,
    left: element.matches('.sideways') ? element.scrollLeft : 0,
  }
}

/** Goes on until the page has all it had, or the reader does something else. */
function scrollTo(places: Place[], signal: AbortSignal) {
  const giveUp = performance.now() + timeoutMs
  let touched = false
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    window.addEventListener(type, () => { touched = true }, { once: true, capture: true, passive: true, signal })
  }

  function scroll() {
    if (touched || signal.aborted) return
    const missing = places.filter(({ part, nth, list, top, left }) => {
      const element = partsOnPage(part)[nth]
      if (element && listIn(element) !== list) return false
      element?.scrollTo({ top, left: left || undefined, behavior: 'instant' })
      return Math.max(top - (element?.scrollTop ?? 0), left - (element?.scrollLeft ?? 0)) > 1
    })
    if (missing.length && performance.now() < giveUp) requestAnimationFrame(scroll)
  }
  scroll()
}
