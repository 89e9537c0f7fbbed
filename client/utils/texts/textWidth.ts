import { shallowRef } from 'vue'

let canvasContext: CanvasRenderingContext2D | null | undefined

const fontLoadCount = shallowRef(0)
const handleFontLoad = () => { fontLoadCount.value++ }
const fonts = globalThis.document?.fonts
fonts?.addEventListener('loadingdone', handleFontLoad)
// WebKit doesn't send `loadingdone`, and `fonts.ready` doesn't wait there for fonts that are requested later.
fonts?.forEach(font => { font.loaded.then(handleFontLoad, () => {}) })

/** Width of a text in pixels, or 0 without a canvas. Components that use it render again when fonts have loaded. */
export function textWidth(text: string, font: string): number {
  void fontLoadCount.value
  canvasContext ??= globalThis.document?.createElement('canvas').getContext('2d')
  if (!canvasContext) return 0
  canvasContext.font = font
  return canvasContext.measureText(text).width
}
