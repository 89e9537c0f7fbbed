let ruler: CanvasRenderingContext2D | null | undefined

/** Width of a text in pixels, or 0 without a canvas. */
export function textWidth(text: string, font: string): number {
  ruler ??= globalThis.document?.createElement('canvas').getContext('2d')
  if (!ruler) return 0
  ruler.font = font
  return ruler.measureText(text).width
}
