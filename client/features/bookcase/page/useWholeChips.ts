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

/** A row that scrolls sideways shows no chip by half: gives the style that cuts such chips off, and says where. */
export function useWholeChips(strip: Readonly<Ref<HTMLElement | null>>, chips: () => unknown) {
  const clipPath = ref<string>()
  const ends = shallowRef<Ends>({ before: null, after: null })

  function measure() {
    const row = strip.value?.getBoundingClientRect()
    if (!row || !strip.value) return
    const all = [...strip.value.children].map(chip => chip.getBoundingClientRect())
    const whole = all.filter(({ left, right }) => left >= row.left + room - 1 && right <= row.right - room + 1)
    const [first, last] = [whole[0], whole.at(-1)]
    if (!first || !last) {
      clipPath.value = undefined
      ends.value = { before: null, after: null }
      return
    }
    const [left, right] = [first.left - row.left, last.right - row.left]
    clipPath.value = `inset(0 ${row.width - right - ring}px 0 ${left - ring}px)`
    ends.value = { before: first === all[0] ? null : left, after: last === all.at(-1) ? null : right }
  }

  useEventListener(strip, 'scroll', measure, { passive: true })
  useResizeObserver(strip, measure)
  watch(chips, async () => {
    await nextTick()
    requestAnimationFrame(measure)
  }, { immediate: true })

  return { clipPath, ends }
}
