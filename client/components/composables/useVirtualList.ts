import { useEventListener } from '@vueuse/core'
import { computed, nextTick, onBeforeUnmount, ref, toValue, useTemplateRef, watch, type MaybeRefOrGetter } from 'vue'

const usualHeight = 800

/**
 * Of a long list only the rows in sight, and a few beyond. All rows are equally high.
 * What scrolls carries `ref="scroller"` and `@scroll.passive="onScroll"`. It holds a block `before` pixels high,
 * the rows from `start` up to `end`, and a block `after` pixels high.
 */
export function useVirtualList(count: MaybeRefOrGetter<number>, rowHeight: number, threshold = 100, overscan = 6) {
  const scroller = useTemplateRef<HTMLElement>('scroller')
  const scrolled = ref(0)
  const height = ref(usualHeight)
  let frame = 0

  /** In low windows the list lies there at its whole length, and the page scrolls. */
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
  // In a sheet the list is there only while it is open, and begins at its top each time.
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

  /** The keys that scroll go on doing so when the row that had the focus is out of sight, and gone. */
  async function keepKeys(row: Element | null) {
    await nextTick()
    if (!scroller.value || row?.isConnected) return
    scroller.value.tabIndex = -1
    scroller.value.focus({ preventScroll: true })
  }

  const virtual = computed(() => toValue(count) > threshold)

  /** A list that has just become shorter is at its end, before the browser says so. */
  const top = () => Math.min(scrolled.value, Math.max(0, toValue(count) * rowHeight - height.value))

  // Two numbers of their own: scrolling within a row changes nothing.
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
