import { colourHex, colourSlots, type CoverColour } from './keys'
import type { Colour } from './records/values'

/** 32-bit FNV-1a hash of a text's UTF-16 units. Client and server both use it, so they agree on generated covers. */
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
  const [red, green, blue] = hexToRgb(colour).map(channel => channel / 255) as Rgb
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const range = max - min
  const lightness = (max + min) / 2
  const isGrey = range < 1e-9
  if (isGrey) return { h: 0, s: 0, l: lightness }

  const saturation = range / (1 - Math.abs(2 * lightness - 1))
  let hue = (red - green) / range + 4 // In sixths of the colour wheel.
  if (max === red) hue = (green - blue) / range + 6
  else if (max === green) hue = (blue - red) / range + 2
  return { h: hue * 60 % 360, s: saturation, l: lightness }
}

/** Colours of generated covers. The hash of the title chooses one. */
export const generatedCoverColours = [
  '#F4E1D8', '#E9DCC3', '#24312C', '#CFD8CF', '#C9B27C', '#F9D1AD', '#4E1218', '#3D4A58',
] as const

export function generatedCoverColour(title: string): Colour {
  return generatedCoverColours[fnv1a32(title) % generatedCoverColours.length] ?? generatedCoverColours[0]
}

/** Returns which of the ten cover colours a colour belongs to, or null if the text isn't a colour. */
export function coverColorName(colour: string | null | undefined): CoverColour | null {
  if (!isColour(colour)) return null
  const { h: hue, s: saturation, l: lightness } = hexToHsl(colour)
  if (lightness < 0.12) return 'black'
  if (lightness > 0.97) return 'white'
  const isGrey = saturation < 0.08
  if (isGrey) return lightness >= 0.5 ? 'white' : 'black'

  const isReddish = hue < 25 || hue >= 330
  if (isReddish && lightness > 0.75) return 'pink'
  const isPurplishRed = hue >= 330 && hue < 345
  if (isPurplishRed && lightness > 0.55) return 'pink'
  const isOrangeToYellow = hue >= 25 && hue < 65
  const minCreamLightness = saturation < 0.55 ? 0.8 : 0.85
  if (isOrangeToYellow && lightness > minCreamLightness) return 'white'
  if (hue < 12 || hue >= 330) return 'red'
  const isDarkOrDull = lightness < 0.4 || saturation < 0.5
  if (hue < 65 && isDarkOrDull) return 'brown'
  if (hue < 40) return 'orange'
  if (hue < 65) return 'yellow'
  if (hue < 170) return 'green'
  if (hue < 255) return 'blue'
  return lightness > 0.7 ? 'pink' : 'purple'
}

export const coverColors = colourSlots.map(key => ({ key, hex: colourHex[key] }))

/**
 * Returns the most common colour of a picture, given as RGBA bytes. The margin doesn't count, nor do pixels with an
 * alpha below `minAlpha`. Returns null if no pixels are left.
 */
export function dominantColor(
  pixels: ArrayLike<number>, width: number, height: number, minAlpha = 128,
): Colour | null {
  const marginX = Math.floor(width * 0.06)
  const marginY = Math.floor(height * 0.06)
  const colours: Rgb[] = []
  for (let y = marginY; y < height - marginY; y++) {
    for (let x = marginX; x < width - marginX; x++) {
      const offset = (y * width + x) * 4
      const alpha = pixels[offset + 3] ?? 0
      if (alpha >= minAlpha) colours.push([pixels[offset] ?? 0, pixels[offset + 1] ?? 0, pixels[offset + 2] ?? 0])
    }
  }
  const { count, sums } = fullestBucket(colours)
  return count ? rgbToHex(sums.map(sum => sum / count)) : null
}

interface ColourBucket {
  count: number
  /** Sum of the values in each channel. */
  sums: Rgb
}

/**
 * Colours are counted in buckets, which are 32 values wide in each channel. The edge of a bucket can separate similar
 * colours, so they are also counted in grids of buckets that are shifted by half a bucket.
 */
const gridShifts = [0, 16]
const grids = gridShifts.flatMap(red => gridShifts.flatMap(green => gridShifts.map((blue): Rgb => [red, green, blue])))

/** Returns the bucket with the most colours. If several are equally full, the first one wins. */
function fullestBucket(colours: readonly Rgb[]): ColourBucket {
  const emptyBucket: ColourBucket = { count: 0, sums: [0, 0, 0] }
  return grids.flatMap(shifts => groupIntoBuckets(colours, shifts))
    .reduce((fullest, bucket) => bucket.count > fullest.count ? bucket : fullest, emptyBucket)
}

/** Returns the buckets of one grid, in the order in which their colours first appear. */
function groupIntoBuckets(colours: readonly Rgb[], [redShift, greenShift, blueShift]: Rgb): ColourBucket[] {
  const bucketIndex = (value: number) => value >> 5 // Each bucket is 32 values wide.
  const buckets = new Map<number, ColourBucket>()
  for (const [red, green, blue] of colours) {
    const key = bucketIndex(red + redShift) * 256 + bucketIndex(green + greenShift) * 16 + bucketIndex(blue + blueShift)
    const bucket = buckets.get(key) ?? { count: 0, sums: [0, 0, 0] }
    buckets.set(key, bucket)
    bucket.count++
    bucket.sums[0] += red
    bucket.sums[1] += green
    bucket.sums[2] += blue
  }
  return [...buckets.values()]
}
