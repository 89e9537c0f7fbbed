import { useEventListener } from '@vueuse/core'
import {
  computed, nextTick, onBeforeUnmount, ref, toValue, useTemplateRef, watch, type MaybeRefOrGetter, type Ref,
} from 'vue'

type ListElement = Readonly<Ref<HTMLElement | null>>

const heightUntilMeasured = 800

/**
 * Renders only the visible rows of a long list, and a few more. All rows must have the same height.
 * The scrolling element needs `ref="scroller"` and `@scroll.passive="onScroll"`. It contains a block with the height
 * `before`, the rows from `start` up to `end`, and a block with the height `after`.
 */
export function useVirtualList(count: MaybeRefOrGetter<number>, rowHeight: number, threshold = 100, overscan = 6) {
  const scroller = useTemplateRef<HTMLElement>('scroller')
  const { scrollTop, visibleHeight, onScroll } = useScrollPosition(scroller)

  const virtual = computed(() => toValue(count) > threshold)

  /** Scroll position, limited to the end of a list that has just become shorter. */
  function visibleTop() {
    const maxScrollTop = Math.max(0, toValue(count) * rowHeight - visibleHeight.value)
    return Math.min(scrollTop.value, maxScrollTop)
  }

  // Separate numbers, so that scrolling within a row doesn't render again.
  const start = computed(() => {
    if (!virtual.value) return 0
    return Math.max(0, Math.floor(visibleTop() / rowHeight) - overscan)
  })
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
function useScrollPosition(list: ListElement) {
  const scrollTop = ref(0)
  const visibleHeight = ref(heightUntilMeasured)
  let frame = 0

  /** Updates how far the list is scrolled. In low windows, the page scrolls instead of the list. */
  function updateScrollTop() {
    const element = list.value
    const scrolledByPage = element ? Math.max(0, -element.getBoundingClientRect().top) : 0
    scrollTop.value = (element?.scrollTop ?? 0) + scrolledByPage
  }
  function updateVisibleHeight() {
    const listHeight = list.value?.clientHeight || heightUntilMeasured
    const windowHeight = window.innerHeight || heightUntilMeasured
    visibleHeight.value = Math.min(listHeight, windowHeight)
  }
  function onScroll() {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      void keepKeyboardFocus(list, updateScrollTop)
    })
  }

  useEventListener(window, 'resize', updateVisibleHeight)
  useEventListener(document, 'scroll', ({ target }) => {
    const isPageAroundList = target instanceof Element && target !== list.value && target.contains(list.value)
    if (isPageAroundList) onScroll()
  }, { capture: true, passive: true })
  // In a sheet, the list is created again each time it opens.
  watch(list, () => {
    updateVisibleHeight()
    updateScrollTop()
  })
  onBeforeUnmount(() => cancelAnimationFrame(frame))

  return { scrollTop, visibleHeight, onScroll }
}

/** Focuses the list if an update removes the focused row, so that the scroll keys keep working. */
async function keepKeyboardFocus(list: ListElement, updateRows: () => void) {
  const focusedElement = document.activeElement
  const isFocusedByKeyboard = focusedElement?.matches(':focus-visible')
  updateRows()
  if (!isFocusedByKeyboard) return
  await nextTick()
  if (!list.value || focusedElement?.isConnected) return
  list.value.tabIndex = -1
  list.value.focus({ preventScroll: true })
}
