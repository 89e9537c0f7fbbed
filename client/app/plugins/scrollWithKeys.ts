import { useEventListener } from '@vueuse/core'
import { modalStack } from '@/stores/modals'

const arrowStep = 40
/** How far a key scrolls, in pixels, where so much is seen at once. */
const stepsByKey: Record<string, (height: number) => number> = {
  ' ': height => 0.88 * height,
  PageDown: height => 0.88 * height,
  PageUp: height => -0.88 * height,
  ArrowDown: () => arrowStep,
  ArrowUp: () => -arrowStep,
  End: () => Infinity,
  Home: () => -Infinity,
}

/** They have a use of their own for these keys. */
const fieldSelector = 'input, textarea, select, [contenteditable], [role="slider"], [role="radio"], [role="tab"]'
/** They are pressed by the space bar. */
const buttonSelector = 'button, summary, [role="button"], [role="checkbox"], [role="switch"]'

/**
 * A page scrolls in a box of its own, of which the browser knows only once the focus is in it. With this the keys that
 * scroll do so for whoever has just come to a page, too.
 */
export function scrollWithKeys() {
  useEventListener(window, 'keydown', event => {
    const { target, key, shiftKey } = event
    const step = stepsByKey[key]
    if (!step || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return
    if (modalStack.length || !(target instanceof Element) || target.closest(fieldSelector)) return
    if (key === ' ' && target.closest(buttonSelector)) return
    if (isInScrollable(target)) return

    const scroller = findPageScroller()
    if (!scroller) return
    event.preventDefault()
    const distance = step(scroller.clientHeight) * (key === ' ' && shiftKey ? -1 : 1)
    const skipsAnimation = event.repeat || matchMedia('(prefers-reduced-motion: reduce)').matches
    const top = Math.max(0, Math.min(scroller.scrollHeight, scroller.scrollTop + distance))
    scroller.scrollTo({ top, behavior: skipsAnimation ? 'instant' : 'smooth' })
  })

  // Some browsers leave what the focus comes to in a row as it is when only its edge can be seen.
  useEventListener(window, 'focusin', ({ target }) => {
    if (!(target instanceof Element) || !target.matches(':focus-visible') || !isInScrollingRow(target.parentElement)) return
    target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  })
}

const isScrollable = (element: Element) =>
  element.scrollHeight > element.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(element).overflowY)

function isInScrollable(element: Element | null): boolean {
  return !!element && (isScrollable(element) || isInScrollable(element.parentElement))
}

/** One that scrolls sideways. */
function isInScrollingRow(element: Element | null): boolean {
  if (!element) return false
  const isScrollingRow = element.scrollWidth > element.clientWidth + 1 && /auto|scroll/.test(getComputedStyle(element).overflowX)
  return isScrollingRow || isInScrollingRow(element.parentElement)
}

/** The largest that scrolls on the page: a list may stand beside it. In low windows the page itself does. */
function findPageScroller(): Element | undefined {
  const area = ({ clientWidth, clientHeight }: Element) => clientWidth * clientHeight
  return [...document.querySelectorAll('.frame > .stage, main:not([inert] *), main:not([inert] *) *')].filter(isScrollable)
    .sort((a, b) => area(b) - area(a))[0]
}
