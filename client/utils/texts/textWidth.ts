let canvasContext: CanvasRenderingContext2D | null | undefined

/** Width of a text in pixels, or 0 without a canvas. */
export function textWidth(text: string, font: string): number {
  canvasContext ??= globalThis.document?.createElement('canvas').getContext('2d')
  if (!canvasContext) return 0
  canvasContext.font = font
  return canvasContext.measureText(text).width
}
