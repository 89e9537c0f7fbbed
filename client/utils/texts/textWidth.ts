import { shallowRef } from 'vue'

let canvasContext: CanvasRenderingContext2D | null | undefined

const fontLoadCount = shallowRef(0)
globalThis.document?.fonts?.addEventListener('loadingdone', () => { fontLoadCount.value++ })

/** Width of a text in pixels, or 0 without a canvas. Components that use it render again when fonts have loaded. */
export function textWidth(text: string, font: string): number {
  void fontLoadCount.value
  canvasContext ??= globalThis.document?.createElement('canvas').getContext('2d')
  if (!canvasContext) return 0
  canvasContext.font = font
  return canvasContext.measureText(text).width
}
