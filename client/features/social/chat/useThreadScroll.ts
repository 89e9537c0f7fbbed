import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

/** Keeps the scroll position in a list that grows at both ends and shrinks when a phone's keyboard opens. */
export function useThreadScroll(list: Readonly<Ref<HTMLElement | null>>) {
  const motion = useMotion()
  /** Pixels below the visible part. During smooth scrolling, those at its end. */
  let below = 0
  let isMovingToEnd = false

  const belowNow = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => scrollHeight - scrollTop - clientHeight
  function rememberPosition() {
    if (!list.value) return
    const now = belowNow(list.value)
    if (now < 1) isMovingToEnd = false
    if (!isMovingToEnd) below = now
  }
  useEventListener(list, 'scroll', rememberPosition, { passive: true })
  useEventListener(list, ['pointerdown', 'wheel', 'keydown'], () => {
    isMovingToEnd = false
    rememberPosition()
  }, { passive: true })
  // A change of size stops smooth scrolling, so set the position again.
  useResizeObserver(list, restore)

  function restore() {
    if (list.value) list.value.scrollTop = list.value.scrollHeight - list.value.clientHeight - below
  }

  async function scrollToEnd(smooth: boolean) {
    await nextTick()
    below = 0
    // In low windows, the page scrolls instead of the list.
    list.value?.parentElement?.scrollIntoView({ block: 'end' })
    isMovingToEnd = smooth && motion.value
    if (isMovingToEnd) list.value?.scrollTo({ top: list.value.scrollHeight, behavior: 'smooth' })
    else restore()
  }

  async function keepScrollWhile(grow: () => void) {
    if (list.value) below = belowNow(list.value)
    grow()
    await nextTick()
    restore()
  }

  return { scrollToEnd, keepScrollWhile }
}
