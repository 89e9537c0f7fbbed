import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { useMotion } from '@/components/composables/useMotion'

/** Where the reader is in a long list that grows at both ends, and that the phone's keyboard pushes together. */
export function useThreadPlace(list: Readonly<Ref<HTMLElement | null>>) {
  const motion = useMotion()
  /** Pixels that lie below what is seen. */
  let below = 0

  const belowNow = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => scrollHeight - scrollTop - clientHeight
  useEventListener(list, 'scroll', () => { if (list.value) below = belowNow(list.value) }, { passive: true })
  useResizeObserver(list, restore)

  function restore() {
    if (list.value) list.value.scrollTop = list.value.scrollHeight - list.value.clientHeight - below
  }

  async function toEnd(smooth: boolean) {
    await nextTick()
    below = 0
    // In low windows the list isn't what scrolls, but the page around it.
    list.value?.parentElement?.scrollIntoView({ block: 'end' })
    if (smooth && motion.value) list.value?.scrollTo({ top: list.value.scrollHeight, behavior: 'smooth' })
    else restore()
  }

  async function keepWhile(grow: () => void) {
    if (list.value) below = belowNow(list.value)
    grow()
    await nextTick()
    restore()
  }

  return { toEnd, keepWhile }
}
