import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, ref, shallowRef, watch, type Ref } from 'vue'

/** Around the chips, inside the row: rings of focused ones need it. */
export const room = 6
/** As far from a chip as its ring goes. The next chip may begin there, and be drawn half a pixel nearer. */
const ring = 4 - 0.5

/** Where the chips in sight begin and end within the row; null at an end behind which there are no more. */
interface Ends {
  before: number | null
  after: number | null
}

const pixels = Number.parseFloat

/** Where the chips lie in their row. Their places on the screen are slanted while the page turns. */
function layoutOf(row: HTMLElement) {
  const { width, columnGap } = getComputedStyle(row)
  let end = room - row.scrollLeft - pixels(columnGap)
  const chips = [...row.children].map(chip => {
    const left = end + pixels(columnGap)
    end = left + pixels(getComputedStyle(chip).width)
    return { left, right: end }
  })
  return { width: pixels(width), chips }
}

/** A row that scrolls sideways shows no chip by half: gives the style that cuts such chips off, and says where. */
export function useWholeChips(strip: Readonly<Ref<HTMLElement | null>>, chips: () => unknown) {
  const clipPath = ref<string>()
  const ends = shallowRef<Ends>({ before: null, after: null })

  function measure() {
    if (!strip.value) return
    const { width, chips: all } = layoutOf(strip.value)
    const whole = all.filter(({ left, right }) => left >= room - 1 && right <= width - room + 1)
    const [first, last] = [whole[0], whole.at(-1)]
    if (!first || !last) {
      clipPath.value = undefined
      ends.value = { before: null, after: null }
      return
    }
    clipPath.value = `inset(0 ${width - last.right - ring}px 0 ${first.left - ring}px)`
    ends.value = { before: first === all[0] ? null : first.left, after: last === all.at(-1) ? null : last.right }
  }

  /** Only the row scrolls: the browser's own way would move the whole page while it is being turned. */
  function bringIntoRow(element: Element) {
    if (!strip.value) return
    const { width, chips: all } = layoutOf(strip.value)
    const chip = all[[...strip.value.children].indexOf(element)]
    if (chip) strip.value.scrollBy(Math.min(0, chip.left - room) || Math.max(0, chip.right - width + room), 0)
  }

  useEventListener(strip, 'scroll', measure, { passive: true })
  useResizeObserver(strip, measure)
  watch(chips, async () => {
    await nextTick()
    requestAnimationFrame(measure)
  }, { immediate: true })

  return { clipPath, ends, bringIntoRow }
}
