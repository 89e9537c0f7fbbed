import { shallowReactive } from 'vue'

type ModalToken = object | symbol

/** The token of an overlay that may be a whole page by itself: whoever turns back then leaves both. */
export interface OverlayToken { isPage: boolean }

/** The open overlays, the latest on top. Each has a token of its own: any object or symbol. */
export const modalStack = shallowReactive<ModalToken[]>([])

const lowestLayer = 20

/** Puts an overlay on top. Its scrim stands at the layer returned, its panel one above. */
export function pushModal(token: ModalToken): number {
  const layer = lowestLayer + 2 * modalStack.length
  modalStack.push(token)
  return layer
}

export function popModal(token: ModalToken) {
  const index = modalStack.indexOf(token)
  if (index >= 0) modalStack.splice(index, 1)
}

/** Only the top overlay answers the Escape key. */
export const isTopModal = (token: ModalToken) => modalStack.at(-1) === token

export const isPage = (token?: ModalToken) => typeof token === 'object' && 'isPage' in token && token.isPage === true

/** Closes the top overlay as the Escape key does. False when only the page itself is left. */
export function closeTopModal(): boolean {
  const top = modalStack.at(-1)
  if (!top || isPage(top)) return false
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  return true
}
