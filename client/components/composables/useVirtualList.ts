import { useEventListener } from '@vueuse/core'
import { computed, nextTick, onBeforeUnmount, ref, toValue, useTemplateRef, watch, type MaybeRefOrGetter } from 'vue'

const usualHeight = 800

/**
 * Renders only the visible rows of a long list, and a few more. All rows must have the same height.
 * The scrolling element needs `ref="scroller"` and `@scroll.passive="onScroll"`. It contains a block with the height
 * `before`, the rows from `start` up to `end`, and a block with the height `after`.
 */
export function useVirtualList(count: MaybeRefOrGetter<number>, rowHeight: number, threshold = 100, overscan = 6) {
  const scroller = useTemplateRef<HTMLElement>('scroller')
  const scrolled = ref(0)
  const height = ref(usualHeight)
  let frame = 0

  /** Updates how far the list is scrolled. In low windows, the page scrolls instead of the list. */
  const readOffset = () => {
    const list = scroller.value
    scrolled.value = list ? list.scrollTop + Math.max(0, -list.getBoundingClientRect().top) : 0
  }
  const measure = () => {
    height.value = Math.min(scroller.value?.clientHeight || usualHeight, window.innerHeight || usualHeight)
  }
  useEventListener(window, 'resize', measure)
  useEventListener(document, 'scroll', ({ target }) => {
    if (target instanceof Element && target !== scroller.value && target.contains(scroller.value)) onScroll()
  }, { capture: true, passive: true })
  // In a sheet, the list is created again each time it opens.
  watch(scroller, () => {
    measure()
    readOffset()
  })
  onBeforeUnmount(() => cancelAnimationFrame(frame))

  function onScroll() {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      const row = document.activeElement
      const isReachedByKey = row?.matches(':focus-visible')
      readOffset()
      if (isReachedByKey) keepKeys(row)
    })
  }

  /** Focuses the list if the focused row was removed by scrolling, so that the scroll keys keep working. */
  async function keepKeys(row: Element | null) {
    await nextTick()
    if (!scroller.value || row?.isConnected) return
    scroller.value.tabIndex = -1
    scroller.value.focus({ preventScroll: true })
  }

  const virtual = computed(() => toValue(count) > threshold)

  /** Scroll position, limited to the end of a list that has just become shorter. */
  const top = () => Math.min(scrolled.value, Math.max(0, toValue(count) * rowHeight - height.value))

  // Separate numbers, so that scrolling within a row doesn't render again.
  const start = computed(() => virtual.value ? Math.max(0, Math.floor(top() / rowHeight) - overscan) : 0)
  const end = computed(() => virtual.value
    ? Math.min(toValue(count), Math.ceil((top() + height.value) / rowHeight) + overscan)
    : toValue(count))
  const range = computed(() => ({
    start: start.value,
    end: end.value,
    before: start.value * rowHeight,
    after: (toValue(count) - end.value) * rowHeight,
  }))

  return { scroller, onScroll, range, virtual }
}
