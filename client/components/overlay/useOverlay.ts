import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, ref, watch } from 'vue'
import { isTopModal, popModal, pushModal, type OverlayToken } from '@/stores/modals'

/** Milliseconds after opening in which a press outside still belongs to the touch that opened the overlay. */
const openingTouchMs = 400
const lowestLayer = 20

/** Puts an open overlay above the others. Escape closes only the topmost one. */
export function useOverlay(isOpen: () => boolean, close: () => void, isPage = false) {
  const token: OverlayToken = { isPage }
  const layer = ref(lowestLayer)
  const isTop = () => isOpen() && isTopModal(token)
  let openedAt = 0

  watch(isOpen, open => {
    popModal(token)
    if (!open) return
    layer.value = pushModal(token)
    openedAt = performance.now()
  }, { immediate: true })
  onBeforeUnmount(() => popModal(token))

  useEventListener(window, 'keydown', event => {
    if (event.key !== 'Escape' || !isTop()) return
    // Otherwise the overlay below, which is now on top, would close, too.
    event.stopImmediatePropagation()
    close()
  })

  function closeOnOutsideClick({ timeStamp }: MouseEvent) {
    if (timeStamp - openedAt > openingTouchMs) close()
  }

  return { layer, isTop, closeOnOutsideClick }
}
