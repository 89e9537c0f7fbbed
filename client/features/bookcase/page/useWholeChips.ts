import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, ref, shallowRef, watch, type Ref } from 'vue'

/** Padding of the row in pixels, for focus rings. */
export const rowPadding = 6
/** Space for a focus ring beside a chip, minus half a pixel, so that rounding never shows the next chip. */
const ring = 4 - 0.5

/** Left and right edge of the visible chips. Null if there are no more chips on that side. */
interface Ends {
  before: number | null
  after: number | null
}

const pixels = Number.parseFloat

/**
 * Calculates the positions of the chips, and the first and last one that are completely visible. Positions on the
 * screen would be wrong during a page transition.
 */
function layoutOf(row: HTMLElement) {
  const style = getComputedStyle(row)
  const [width, gap] = [pixels(style.width), pixels(style.columnGap)]
  let end = rowPadding - row.scrollLeft - gap
  const chips = [...row.children].map(chip => {
    const left = end + gap
    end = left + pixels(getComputedStyle(chip).width)
    return { left, right: end }
  })
  const isWhole = ({ left, right }: typeof chips[number]) => left >= rowPadding - 1 && right <= width - rowPadding + 1
  return { width, chips, first: chips.findIndex(isWhole), last: chips.findLastIndex(isWhole) }
}

/** Hides chips that are only partly visible in a horizontally scrolling row. */
export function useWholeChips(strip: Readonly<Ref<HTMLElement | null>>, chips: () => unknown) {
  const clipPath = ref<string>()
  const ends = shallowRef<Ends>({ before: null, after: null })

  function measure() {
    if (!strip.value) return
    const { width, chips: all, first, last } = layoutOf(strip.value)
    const [left, right] = [all[first]?.left, all[last]?.right]
    if (left === undefined || right === undefined) {
      clipPath.value = undefined
      ends.value = { before: null, after: null }
      return
    }
    clipPath.value = `inset(0 ${width - right - ring}px 0 ${left - ring}px)`
    ends.value = { before: first > 0 ? left : null, after: last < all.length - 1 ? right : null }
  }

  /** Scrolls so that the row starts with a whole chip, as scroll snapping would. */
  function beginWith(row: HTMLElement, index: number) {
    const chip = layoutOf(row).chips[index]
    if (chip) row.scrollTo(row.scrollLeft + chip.left - rowPadding, 0)
  }

  function endWith(row: HTMLElement, index: number) {
    const { width, chips: all } = layoutOf(row)
    const end = all[index]?.right ?? 0
    beginWith(row, Math.min(index, all.findIndex(({ left }) => end - left <= width - 2 * rowPadding + 1)))
  }

  /** Scrolls the row to a chip. `scrollIntoView` would also move the page during its transition. */
  function scrollToChip(element: Element) {
    if (!strip.value) return
    const index = [...strip.value.children].indexOf(element)
    const { first, last } = layoutOf(strip.value)
    if (index < first) beginWith(strip.value, index)
    else if (index > last) endWith(strip.value, index)
  }

  /** Scrolls to the next chips on one side. */
  function scrollChips(side: -1 | 1) {
    if (!strip.value) return
    const { first, last } = layoutOf(strip.value)
    if (side > 0) beginWith(strip.value, last + 1)
    else endWith(strip.value, first - 1)
  }

  useEventListener(strip, 'scroll', measure, { passive: true })
  useResizeObserver(strip, measure)
  watch(chips, async () => {
    await nextTick()
    requestAnimationFrame(measure)
  }, { immediate: true })

  return { clipPath, ends, scrollToChip, scrollChips }
}
