import { hexToRgb, isColour, type Rgb } from '@contract/colours'
import type { Colour, UserBook } from '@contract/records'
import { linearLight } from '@/utils/covers/colours'

/** Colours that a card can require. If two are equally close, the first one counts. */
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
  const x = labCurve((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047)
  const y = labCurve(0.2126 * r + 0.7152 * g + 0.0722 * b)
  const z = labCurve((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883)
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)]
}

const labCurve = (t: number) => t > 0.008856 ? Math.cbrt(t) : 7.787 * t + 16 / 116

const namedColours = tarotColourKeys.map(name => ({ name, lab: toLab(tarotColours[name]) }))

/** Squared distance of two colours. Lightness counts half, so that dark red is closer to red than to brown. */
const distanceBetween = (a: Lab, b: Lab) => ((a[0] - b[0]) / 2) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2

export function nearestTarotColour(colour: Colour): TarotColour {
  const lab = toLab(colour)
  let nearest: { name: TarotColour, distance: number } = { name: 'grey', distance: Infinity }
  for (const namedColour of namedColours) {
    const distance = distanceBetween(lab, namedColour.lab)
    if (distance < nearest.distance) nearest = { name: namedColour.name, distance }
  }
  return nearest.name
}

/** Name of the main colour of a cover. */
export function bookTarotColour({ book, coverColor }: UserBook): TarotColour | null {
  const colour = book.coverTint || coverColor
  return isColour(colour) ? nearestTarotColour(colour) : null
}
