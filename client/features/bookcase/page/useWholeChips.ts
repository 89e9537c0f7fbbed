import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, ref, watch, type Ref } from 'vue'

/** Around the chips, inside the row: rings of focused ones need it. */
export const room = 6
/** As far from a chip as its ring goes. The next chip may begin there, and be drawn half a pixel nearer. */
const ring = 4 - 0.5

/** A row that scrolls sideways shows no chip by half: gives the style that cuts such chips off. */
export function useWholeChips(strip: Readonly<Ref<HTMLElement | null>>, chips: () => unknown) {
  const clipPath = ref<string>()

  function measure() {
    const row = strip.value?.getBoundingClientRect()
    if (!row || !strip.value) return
    const [start, end] = [row.left + room, row.right - room]
    const whole = [...strip.value.children]
      .map(chip => chip.getBoundingClientRect())
      .filter(({ left, right }) => left >= start - 1 && right <= end + 1)
    const left = Math.min(...whole.map(chip => chip.left)) - ring - row.left
    const right = row.right - ring - Math.max(...whole.map(chip => chip.right))
    clipPath.value = whole.length ? `inset(0 ${right}px 0 ${left}px)` : undefined
  }

  useEventListener(strip, 'scroll', measure, { passive: true })
  useResizeObserver(strip, measure)
  watch(chips, async () => {
    await nextTick()
    requestAnimationFrame(measure)
  }, { immediate: true })

  return clipPath
}
