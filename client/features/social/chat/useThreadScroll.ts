import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

/** Keeps the scroll position in a list that grows at both ends and shrinks when a phone's keyboard opens. */
export function useThreadScroll(list: Readonly<Ref<HTMLElement | null>>) {
  const allowsMotion = useMotion()
  /** Pixels from the visible part to the end of the list. During smooth scrolling to the end, this is already 0. */
  let distanceToEnd = 0
  let isAnimatingToEnd = false

  function rememberPosition() {
    if (!list.value) return
    const currentDistance = measureDistanceToEnd(list.value)
    const isAtEnd = currentDistance < 1
    if (isAtEnd) isAnimatingToEnd = false
    if (!isAnimatingToEnd) distanceToEnd = currentDistance
  }
  function handleManualScroll() {
    isAnimatingToEnd = false
    rememberPosition()
  }
  useEventListener(list, 'scroll', rememberPosition, { passive: true })
  useEventListener(list, ['pointerdown', 'wheel', 'keydown'], handleManualScroll, { passive: true })
  // A change of size stops smooth scrolling, so set the position again.
  useResizeObserver(list, restorePosition)

  function restorePosition() {
    if (list.value) list.value.scrollTop = list.value.scrollHeight - list.value.clientHeight - distanceToEnd
  }

  /** In low windows, the page scrolls instead of the list. */
  const scrollPageToEndOfList = () => list.value?.parentElement?.scrollIntoView({ block: 'end' })

  async function scrollToEnd(behavior: 'smooth' | 'instant') {
    await nextTick()
    distanceToEnd = 0
    scrollPageToEndOfList()
    isAnimatingToEnd = behavior === 'smooth' && allowsMotion.value
    if (isAnimatingToEnd) list.value?.scrollTo({ top: list.value.scrollHeight, behavior: 'smooth' })
    else restorePosition()
  }

  async function keepScrollWhile(addMessages: () => void) {
    if (list.value) distanceToEnd = measureDistanceToEnd(list.value)
    addMessages()
    await nextTick()
    restorePosition()
  }

  return { scrollToEnd, keepScrollWhile }
}

const measureDistanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight
