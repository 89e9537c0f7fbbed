import { useEventListener } from '@vueuse/core'
import { computed, nextTick, onBeforeUnmount, ref, toValue, useTemplateRef, watch, type MaybeRefOrGetter } from 'vue'

const heightUntilMeasured = 800

/**
 * Renders only the visible rows of a long list, and a few more. All rows must have the same height.
 * The scrolling element needs `ref="scroller"` and `@scroll.passive="onScroll"`. It contains a block with the height
 * `before`, the rows from `start` up to `end`, and a block with the height `after`.
 */
export function useVirtualList(count: MaybeRefOrGetter<number>, rowHeight: number, threshold = 100, overscan = 6) {
  const { scroller, scrollTop, visibleHeight, onScroll } = useScrollPosition()

  const virtual = computed(() => toValue(count) > threshold)

  /** Scroll position, limited to the end of a list that has just become shorter. */
  function visibleTop() {
    const maxScrollTop = Math.max(0, toValue(count) * rowHeight - visibleHeight.value)
    return Math.min(scrollTop.value, maxScrollTop)
  }

  // Separate numbers, so that scrolling within a row doesn't render again.
  const start = computed(() => virtual.value ? Math.max(0, Math.floor(visibleTop() / rowHeight) - overscan) : 0)
  const end = computed(() => {
    if (!virtual.value) return toValue(count)
    const visibleBottom = visibleTop() + visibleHeight.value
    return Math.min(toValue(count), Math.ceil(visibleBottom / rowHeight) + overscan)
  })
  const range = computed(() => ({
    start: start.value,
    end: end.value,
    before: start.value * rowHeight,
    after: (toValue(count) - end.value) * rowHeight,
  }))

  return { scroller, onScroll, range, virtual }
}

/** Measures the visible part of a list, at most once per frame while it is scrolled. */
function useScrollPosition() {
  const scroller = useTemplateRef<HTMLElement>('scroller')
  const scrollTop = ref(0)
  const visibleHeight = ref(heightUntilMeasured)
  let frame = 0

  /** Updates how far the list is scrolled. In low windows, the page scrolls instead of the list. */
  function updateScrollTop() {
    const element = scroller.value
    const scrolledByPage = element ? Math.max(0, -element.getBoundingClientRect().top) : 0
    scrollTop.value = (element?.scrollTop ?? 0) + scrolledByPage
  }
  function updateVisibleHeight() {
    const listHeight = scroller.value?.clientHeight || heightUntilMeasured
    const windowHeight = window.innerHeight || heightUntilMeasured
    visibleHeight.value = Math.min(listHeight, windowHeight)
  }

  /** Updates the rows. If this removes the focused row, focuses the list, so that the scroll keys keep working. */
  async function updateRows() {
    frame = 0
    const focusedElement = document.activeElement
    const isFocusedByKeyboard = focusedElement?.matches(':focus-visible')
    updateScrollTop()
    if (!isFocusedByKeyboard) return
    await nextTick()
    if (!scroller.value || focusedElement?.isConnected) return
    scroller.value.tabIndex = -1
    scroller.value.focus({ preventScroll: true })
  }
  const onScroll = () => { frame ||= requestAnimationFrame(updateRows) }

  useEventListener(window, 'resize', updateVisibleHeight)
  useEventListener(document, 'scroll', ({ target }) => {
    const isPageAroundList = target instanceof Element && target !== scroller.value && target.contains(scroller.value)
    if (isPageAroundList) onScroll()
  }, { capture: true, passive: true })
  // In a sheet, the list is created again each time it opens.
  watch(scroller, () => {
    updateVisibleHeight()
    updateScrollTop()
  })
  onBeforeUnmount(() => cancelAnimationFrame(frame))

  return { scroller, scrollTop, visibleHeight, onScroll }
}
