import { hexToRgb, isColour, type Rgb } from '@contract/colours'
import type { Colour, UserBook } from '@contract/records'
import { linearLight } from '@/utils/covers/colours'

/** Colours that a card can ask for. If two are equally close, the first one counts. */
export const tarotColours = {
  red: '#A8323A',
  orange: '#D9823F',
  yellow: '#E2C04E',
  green: '#5E7A45',
  blue: '#3D6488',
  purple: '#6E4A86',
  pink: '#D9939A',
  brown: '#7E5A3E',
  beige: '#E8CFAE',
  black: '#2A2426',
  white: '#F5EFE6',
  grey: '#8F8E8C',
} as const satisfies Record<string, Colour>

export type TarotColour = keyof typeof tarotColours
export const tarotColourKeys = Object.keys(tarotColours) as TarotColour[]

type Lab = [lightness: number, greenToRed: number, blueToYellow: number]

/** Converts a colour to CIE L*a*b* (D65), in which distances correspond to visible differences. */
function toLab(colour: Colour): Lab {
  const [r, g, b] = hexToRgb(colour).map(linearLight) as Rgb
  const x = curve((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047)
  const y = curve(0.2126 * r + 0.7152 * g + 0.0722 * b)
  const z = curve((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883)
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)]
}

const curve = (t: number) => t > 0.008856 ? Math.cbrt(t) : 7.787 * t + 16 / 116

const references = tarotColourKeys.map(key => ({ key, lab: toLab(tarotColours[key]) }))

/** Distance of two colours. Lightness counts half, so that dark red is closer to red than to brown. */
const distance = (a: Lab, b: Lab) => ((a[0] - b[0]) / 2) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2

export function nearestTarotColour(colour: Colour): TarotColour {
  const lab = toLab(colour)
  let nearest: { key: TarotColour, away: number } = { key: 'grey', away: Infinity }
  for (const { key, lab: reference } of references) {
    const away = distance(lab, reference)
    if (away < nearest.away) nearest = { key, away }
  }
  return nearest.key
}

/** Name of the main colour of a cover. */
export function bookTarotColour({ book, coverColor }: UserBook): TarotColour | null {
  const colour = book.coverTint || coverColor
  return isColour(colour) ? nearestTarotColour(colour) : null
}
