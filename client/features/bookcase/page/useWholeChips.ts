import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, ref, shallowRef, watch, type Ref } from 'vue'

/** Around the chips, inside the row: rings of focused ones need it. */
export const rowPadding = 6
/** As far from a chip as its ring goes. The next chip may begin there, and be drawn half a pixel nearer. */
const ring = 4 - 0.5

/** Where the chips in sight begin and end within the row; null at an end behind which there are no more. */
interface Ends {
  before: number | null
  after: number | null
}

const pixels = Number.parseFloat

/**
 * Where the chips lie in their row, and which are the first and the last that are whole. Their places on the screen are
 * slanted while the page turns.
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

/** A row that scrolls sideways shows no chip by half: gives the style that cuts such chips off, and says where. */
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

  /** The row always begins with a whole chip: from any other place the browser would move it on to the next one. */
  function beginWith(row: HTMLElement, index: number) {
    const chip = layoutOf(row).chips[index]
    if (chip) row.scrollTo(row.scrollLeft + chip.left - rowPadding, 0)
  }

  function endWith(row: HTMLElement, index: number) {
    const { width, chips: all } = layoutOf(row)
    const end = all[index]?.right ?? 0
    beginWith(row, Math.min(index, all.findIndex(({ left }) => end - left <= width - 2 * rowPadding + 1)))
  }

  /** Only the row scrolls: the browser's own way would move the whole page while it is being turned. */
  function scrollToChip(element: Element) {
    if (!strip.value) return
    const index = [...strip.value.children].indexOf(element)
    const { first, last } = layoutOf(strip.value)
    if (index < first) beginWith(strip.value, index)
    else if (index > last) endWith(strip.value, index)
  }

  /** To the chips beyond an end of the row. */
  function turn(side: -1 | 1) {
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

  return { clipPath, ends, scrollToChip, turn }
}
