import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, ref, shallowRef, watch, type Ref } from 'vue'

/** Padding of the row in pixels, for focus rings. */
export const rowPadding = 6
/** Space for a focus ring beside a chip, minus half a pixel, so that rounding never shows the next chip. */
const ringWidth = 4 - 0.5

/** Edges of the visible chips, where arrows lead to more chips. Null if there are no more chips on that side. */
interface ArrowEdges {
  before: number | null
  after: number | null
}

const pixels = Number.parseFloat

/** Calculates the positions of the chips from their widths, since page transitions change their screen positions. */
function measureChips(row: HTMLElement) {
  const rowStyle = getComputedStyle(row)
  const [rowWidth, gap] = [pixels(rowStyle.width), pixels(rowStyle.columnGap)]
  let nextLeft = rowPadding - row.scrollLeft
  const chips = [...row.children].map(chip => {
    const left = nextLeft
    const right = left + pixels(getComputedStyle(chip).width)
    nextLeft = right + gap
    return { left, right }
  })

  const isWhole = ({ left, right }: typeof chips[number]) =>
    left >= rowPadding - 1 && right <= rowWidth - rowPadding + 1
  return { rowWidth, chips, firstWholeIndex: chips.findIndex(isWhole), lastWholeIndex: chips.findLastIndex(isWhole) }
}

/** Hides chips that are only partly visible in a horizontally scrolling row. */
export function useWholeChips(strip: Readonly<Ref<HTMLElement | null>>, chipContents: () => unknown) {
  const clipPath = ref<string>()
  const arrowEdges = shallowRef<ArrowEdges>({ before: null, after: null })

  function updateClipping() {
    if (!strip.value) return
    const { rowWidth, chips, firstWholeIndex, lastWholeIndex } = measureChips(strip.value)
    const [left, right] = [chips[firstWholeIndex]?.left, chips[lastWholeIndex]?.right]
    if (left === undefined || right === undefined) {
      clipPath.value = undefined
      arrowEdges.value = { before: null, after: null }
      return
    }
    clipPath.value = `inset(0 ${rowWidth - right - ringWidth}px 0 ${left - ringWidth}px)`
    const [hasMoreBefore, hasMoreAfter] = [firstWholeIndex > 0, lastWholeIndex < chips.length - 1]
    arrowEdges.value = { before: hasMoreBefore ? left : null, after: hasMoreAfter ? right : null }
  }

  useEventListener(strip, 'scroll', updateClipping, { passive: true })
  useResizeObserver(strip, updateClipping)
  watch(chipContents, async () => {
    await nextTick()
    requestAnimationFrame(updateClipping)
  }, { immediate: true })

  return { clipPath, arrowEdges }
}

/** Scrolls so that the row starts with a whole chip, as scroll snapping would. */
function startWithChip(row: HTMLElement, index: number) {
  const chip = measureChips(row).chips[index]
  if (chip) row.scrollTo(row.scrollLeft + chip.left - rowPadding, 0)
}

function endWithChip(row: HTMLElement, index: number) {
  const { rowWidth, chips } = measureChips(row)
  const end = chips[index]?.right ?? 0
  const firstFitting = chips.findIndex(({ left }) => end - left <= rowWidth - 2 * rowPadding + 1)
  startWithChip(row, Math.min(index, firstFitting))
}

/** Scrolls the row to a chip. `scrollIntoView` would also move the page during its transition. */
export function scrollToChip(row: HTMLElement, chip: Element) {
  const index = [...row.children].indexOf(chip)
  const { firstWholeIndex, lastWholeIndex } = measureChips(row)
  if (index < firstWholeIndex) startWithChip(row, index)
  else if (index > lastWholeIndex) endWithChip(row, index)
}

/** Scrolls to the next chips on one side. */
export function scrollChips(row: HTMLElement, side: -1 | 1) {
  const { firstWholeIndex, lastWholeIndex } = measureChips(row)
  if (side > 0) startWithChip(row, lastWholeIndex + 1)
  else endWithChip(row, firstWholeIndex - 1)
}
