import { useEventListener } from '@vueuse/core'
import { modalStack } from '@/stores/modals'

const arrowStep = 40
/** Scroll distance of each key in pixels, given the visible height. */
const stepsByKey: Record<string, (height: number) => number> = {
  ' ': height => 0.88 * height,
  PageDown: height => 0.88 * height,
  PageUp: height => -0.88 * height,
  ArrowDown: () => arrowStep,
  ArrowUp: () => -arrowStep,
  End: () => Infinity,
  Home: () => -Infinity,
}

/** Elements that use these keys themselves. */
const fieldSelector = 'input, textarea, select, [contenteditable], [role="slider"], [role="radio"], [role="tab"]'
/** Elements that the space bar presses. */
const buttonSelector = 'button, summary, [role="button"], [role="checkbox"], [role="switch"]'

/**
 * Makes keys such as Page Down scroll the page. Pages scroll in an inner element, so browsers handle these keys only if
 * the focus is inside it, which it isn't on a page that has just been opened.
 */
export function scrollWithKeys() {
  useEventListener(window, 'keydown', event => {
    const { target, key, shiftKey } = event
    const step = stepsByKey[key]
    const hasModifier = event.ctrlKey || event.altKey || event.metaKey
    if (!step || event.defaultPrevented || hasModifier || modalStack.length) return
    if (!(target instanceof Element) || usesKey(target, key)) return

    const scroller = findPageScroller()
    if (!scroller) return
    event.preventDefault()
    const direction = key === ' ' && shiftKey ? -1 : 1
    const distance = direction * step(scroller.clientHeight)
    const skipsAnimation = event.repeat || matchMedia('(prefers-reduced-motion: reduce)').matches
    const top = Math.max(0, Math.min(scroller.scrollHeight, scroller.scrollTop + distance))
    scroller.scrollTo({ top, behavior: skipsAnimation ? 'instant' : 'smooth' })
  })

  // Some browsers don't scroll a row when a partly visible element in it gets the focus.
  useEventListener(window, 'focusin', ({ target }) => {
    if (!(target instanceof Element) || !target.matches(':focus-visible')) return
    if (isInScrollingRow(target.parentElement)) target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  })
}

/** Whether the element reacts to the key, or is inside a scrollable element, which the browser scrolls itself. */
const usesKey = (element: Element, key: string) => element.closest(fieldSelector) !== null
  || (key === ' ' && element.closest(buttonSelector) !== null)
  || isInScrollable(element)

const isScrollable = (element: Element) =>
  element.scrollHeight > element.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(element).overflowY)

function isInScrollable(element: Element | null): boolean {
  return !!element && (isScrollable(element) || isInScrollable(element.parentElement))
}

/** Whether the element is in a row that scrolls sideways. */
function isInScrollingRow(element: Element | null): boolean {
  if (!element) return false
  const isScrollingRow = element.scrollWidth > element.clientWidth + 1 && /auto|scroll/.test(getComputedStyle(element).overflowX)
  return isScrollingRow || isInScrollingRow(element.parentElement)
}

/** Finds the largest scrollable element, since there may be a list beside the page. In low windows, it is the stage. */
function findPageScroller(): Element | undefined {
  const area = ({ clientWidth, clientHeight }: Element) => clientWidth * clientHeight
  return [...document.querySelectorAll('.frame > .stage, main:not([inert] *), main:not([inert] *) *')].filter(isScrollable)
    .sort((a, b) => area(b) - area(a))[0]
}
