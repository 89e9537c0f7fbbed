import { hexToRgb, rgbToHex, type Rgb } from '@contract/colours'
import type { Colour } from '@contract/records'

/** Mixes two colours. An amount of 0 returns the first colour, and 1 the second. */
export function mixColors(first: Colour, second: Colour, amount: number): Colour {
  const secondRgb = hexToRgb(second)
  return rgbToHex(hexToRgb(first).map((channel, index) => channel + ((secondRgb[index] ?? 0) - channel) * amount))
}

/** Relative luminance as defined by WCAG 2, from 0 to 1. */
export function relativeLuminance(colour: Colour): number {
  const [r, g, b] = hexToRgb(colour).map(linearLight) as Rgb
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/** Converts an sRGB channel from 0 to 255 to linear light from 0 to 1. */
export function linearLight(channel: number): number {
  const value = channel / 255
  return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
}
