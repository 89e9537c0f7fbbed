import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, ref, watch, type Ref } from 'vue'

/** A row that scrolls sideways shows no chip by half: gives the style that cuts such chips off. */
export function useWholeChips(strip: Readonly<Ref<HTMLElement | null>>, chips: () => unknown) {
  const clip = ref<string>()

  function measure() {
    const row = strip.value
    if (!row) return
    const { left: start, width } = row.getBoundingClientRect()
    const whole = [...row.children]
      .map(chip => chip.getBoundingClientRect())
      .map(({ left, right }) => ({ left: left - start, right: right - start }))
      .filter(({ left, right }) => left >= -1 && right <= width + 1)
    const first = Math.min(...whole.map(({ left }) => left))
    const last = Math.max(...whole.map(({ right }) => right))

    const cutLeft = whole.length > 0 && first > 1 ? first : null
    const cutRight = last > 0 && last < width - 1 ? width - last : null
    // Otherwise the ring around a focused chip stays whole.
    clip.value = cutLeft === null && cutRight === null
      ? undefined
      : `inset(-4px ${cutRight ?? -4}px -4px ${cutLeft ?? -4}px)`
  }

  useEventListener(strip, 'scroll', measure, { passive: true })
  useResizeObserver(strip, measure)
  watch(chips, async () => {
    await nextTick()
    requestAnimationFrame(measure)
  }, { immediate: true })

  return clip
}
