import { hexToRgb, rgbToHex, type Rgb } from '@contract/colours'
import type { Colour } from '@contract/records'

/** The colour that lies between two others: 0 is the first, 1 the second. */
export function mixColors(a: Colour, b: Colour, t: number): Colour {
  const target = hexToRgb(b)
  return rgbToHex(hexToRgb(a).map((channel, i) => channel + ((target[i] ?? 0) - channel) * t))
}

/** How light a colour looks, 0 to 1, by the formula of WCAG 2. */
export function relativeLuminance(colour: Colour): number {
  const [r, g, b] = hexToRgb(colour).map(linearLight) as Rgb
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/** How much light a channel of 0 to 255 stands for, 0 to 1. */
export function linearLight(channel: number): number {
  const c = channel / 255
  return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
}
