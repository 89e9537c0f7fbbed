import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, ref, watch } from 'vue'
import { isTopModal, popModal, pushModal, type OverlayToken } from '@/stores/modals'

/** So long after it opens, in milliseconds, a press beside it belongs to the touch or double tap that opened it. */
const openingTouch = 400

/** Gives an overlay its place above the others for as long as it is open. Escape closes the top one alone. */
export function useOverlay(isOpen: () => boolean, close: () => void, isPage = false) {
  const token: OverlayToken = { isPage }
  const layer = ref(20)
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
    // The overlay beneath comes to the top before the next listener runs: it must not hear of the same key.
    event.stopImmediatePropagation()
    close()
  })

  function closeOnOutsideClick({ timeStamp }: MouseEvent) {
    if (timeStamp - openedAt > openingTouch) close()
  }

  return { layer, isTop, closeOnOutsideClick }
}
