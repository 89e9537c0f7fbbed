import { colourHex, colourSlots, type CoverColour } from './keys'
import type { Colour } from './records/values'

/** 32-bit FNV-1a hash of the UTF-16 units of a text. Titles get the same generated cover in client and server. */
export function fnv1a32(text: string): number {
  let hash = 0x811C9DC5
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  return hash >>> 0
}

export type Rgb = [red: number, green: number, blue: number]

export function isColour(text: string | null | undefined): text is Colour {
  return !!text && /^#[0-9a-f]{6}$/i.test(text)
}

export function hexToRgb(colour: Colour): Rgb {
  const value = Number.parseInt(colour.slice(1), 16)
  return [value >> 16, value >> 8 & 255, value & 255]
}

export function rgbToHex(rgb: readonly number[]): Colour {
  return `#${rgb.map(channel => Math.min(255, Math.max(0, Math.round(channel))).toString(16).padStart(2, '0')).join('')}`.toUpperCase()
}

export interface Hsl {
  /** Degrees, 0 to below 360. */
  h: number
  s: number
  l: number
}

export function hexToHsl(colour: Colour): Hsl {
  const [r, g, b] = hexToRgb(colour).map(channel => channel / 255) as Rgb
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const d = max - min
  const l = (max + min) / 2
  if (d < 1e-9) return { h: 0, s: 0, l }
  const sixth = max === r ? (g - b) / d + 6 : max === g ? (b - r) / d + 2 : (r - g) / d + 4
  return { h: sixth * 60 % 360, s: d / (1 - Math.abs(2 * l - 1)), l }
}

/** Colours of generated covers. The hash of the title chooses one. */
export const generatedCoverColours = [
  '#F4E1D8', '#E9DCC3', '#24312C', '#CFD8CF', '#C9B27C', '#F9D1AD', '#4E1218', '#3D4A58',
] as const

export function generatedCoverColour(title: string): Colour {
  return generatedCoverColours[fnv1a32(title) % generatedCoverColours.length] ?? generatedCoverColours[0]
}

/** Returns the one of the ten cover colours to which a colour belongs, or null if the text is no colour. */
export function coverColorName(colour: string | null | undefined): CoverColour | null {
  if (!isColour(colour)) return null
  const { h, s, l } = hexToHsl(colour)
  if (l < 0.12) return 'black'
  if (l > 0.97 || (s < 0.08 && l >= 0.5)) return 'white'
  if (s < 0.08) return 'black'
  if ((h < 25 || h >= 330) && l > 0.75) return 'pink'
  // Very light creams count as white even if they are saturated.
  if (h >= 25 && h < 65 && l > 0.8 && (s < 0.55 || l > 0.85)) return 'white'
  if (h < 12 || h >= 330) return h >= 330 && h < 345 && l > 0.55 ? 'pink' : 'red'
  if (h < 65 && (l < 0.4 || s < 0.5)) return 'brown'
  if (h < 40) return 'orange'
  if (h < 65) return 'yellow'
  if (h < 170) return 'green'
  if (h < 255) return 'blue'
  return l > 0.7 ? 'pink' : 'purple'
}

export const coverColors = colourSlots.map(key => ({ key, hex: colourHex[key] }))

/**
 * Returns the most common colour of a picture, given as RGBA bytes. The margin doesn't count, nor do pixels with an
 * alpha below `leastAlpha`. Returns null if no pixels are left.
 */
export function dominantColor(
  pixels: ArrayLike<number>, width: number, height: number, leastAlpha = 128,
): Colour | null {
  const marginX = Math.floor(width * 0.06)
  const marginY = Math.floor(height * 0.06)
  const counted: Rgb[] = []
  for (let y = marginY; y < height - marginY; y++) {
    for (let x = marginX; x < width - marginX; x++) {
      const at = (y * width + x) * 4
      const [r = 0, g = 0, b = 0, alpha = 0] = [pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]]
      if (alpha >= leastAlpha) counted.push([r, g, b])
    }
  }
  // If two buckets are equally full, the first one wins.
  const fullest = grids.map(grid => fullestBucket(counted, grid))
    .reduce((best, bucket) => bucket.count > best.count ? bucket : best)
  return fullest.count ? rgbToHex(fullest.sums.map(sum => sum / fullest.count)) : null
}

/** Offsets of the bucket borders. Similar colours that one grid splits lie in the same bucket of another grid. */
const borders = [0, 16]
const grids = borders.flatMap(r => borders.flatMap(g => borders.map((b): Rgb => [r, g, b])))

function fullestBucket(colours: readonly Rgb[], [red, green, blue]: Rgb) {
  const buckets = new Map<number, { count: number, sums: Rgb }>()
  let fullest = { count: 0, sums: [0, 0, 0] as Rgb }
  for (const [r, g, b] of colours) {
    const key = (r + red >> 5) * 256 + (g + green >> 5) * 16 + (b + blue >> 5)
    const bucket = buckets.get(key) ?? { count: 0, sums: [0, 0, 0] }
    buckets.set(key, bucket)
    bucket.count++
    bucket.sums[0] += r
    bucket.sums[1] += g
    bucket.sums[2] += b
  }
  // Iterate in the order in which the colours first appear, so that ties are stable.
  for (const bucket of buckets.values()) if (bucket.count > fullest.count) fullest = bucket
  return fullest
}
