import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

/** Where the reader is in a long list that grows at both ends, and that the phone's keyboard pushes together. */
export function useThreadScroll(list: Readonly<Ref<HTMLElement | null>>) {
  const motion = useMotion()
  /** Pixels that lie below what is seen, or will be seen when the list has got there. */
  let below = 0
  let isMovingToEnd = false

  const belowNow = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => scrollHeight - scrollTop - clientHeight
  function look() {
    if (!list.value) return
    const now = belowNow(list.value)
    if (now < 1) isMovingToEnd = false
    if (!isMovingToEnd) below = now
  }
  useEventListener(list, 'scroll', look, { passive: true })
  useEventListener(list, ['pointerdown', 'wheel', 'keydown'], () => {
    isMovingToEnd = false
    look()
  }, { passive: true })
  // It ends any movement: a notice that appears would leave the list half-way.
  useResizeObserver(list, restore)

  function restore() {
    if (list.value) list.value.scrollTop = list.value.scrollHeight - list.value.clientHeight - below
  }

  async function scrollToEnd(smooth: boolean) {
    await nextTick()
    below = 0
    // In low windows the list isn't what scrolls, but the page around it.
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
