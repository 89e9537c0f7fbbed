let ruler: CanvasRenderingContext2D | null | undefined

/** In pixels, as the device sets the text; 0 where there is nothing to measure with. */
export function textWidth(text: string, font: string): number {
  ruler ??= globalThis.document?.createElement('canvas').getContext('2d')
  if (!ruler) return 0
  ruler.font = font
  return ruler.measureText(text).width
}
