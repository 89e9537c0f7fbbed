import { shallowReactive } from 'vue'

type ModalToken = object | symbol

/** Token of an overlay. If the overlay is the content of its page, navigating back leaves the page. */
export interface OverlayToken { isPage: boolean }

/** Tokens of the open overlays, topmost last. Any unique object or symbol can be a token. */
export const modalStack = shallowReactive<ModalToken[]>([])

const lowestLayer = 20

/** Adds an overlay on top. Returns the z-index of its backdrop; its panel is one above. */
export function pushModal(token: ModalToken): number {
  const layer = lowestLayer + 2 * modalStack.length
  modalStack.push(token)
  return layer
}

export function popModal(token: ModalToken) {
  const index = modalStack.indexOf(token)
  if (index >= 0) modalStack.splice(index, 1)
}

/** Whether the overlay is on top. Only that one reacts to the Escape key. */
export const isTopModal = (token: ModalToken) => modalStack.at(-1) === token

export const isPage = (token?: ModalToken) => typeof token === 'object' && 'isPage' in token && token.isPage === true

/** Closes the top overlay like the Escape key. Returns false if there is none, or if it is the content of its page. */
export function closeTopModal(): boolean {
  const top = modalStack.at(-1)
  if (!top || isPage(top)) return false
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  return true
}
