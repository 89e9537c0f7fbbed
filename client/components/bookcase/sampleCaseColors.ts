import { bookcaseSkins, type Box, type SkinId, type SlotBox } from '@contract/bookcases'
import { rgbToHex, type Rgb } from '@contract/colours'
import type { Colour } from '@contract/records'
import { caseImageUrl } from '@/utils/bookcase/bookcaseGeometry'

const canvasWidth = 400
const minLuminance = 8
const slotsPerShelf = 5

const colourRequests = new Map<SkinId, Promise<Colour[]>>()

/** Reads the colour of the back wall behind each slot from the picture, for marking empty slots. */
export function sampleCaseColors(skin: SkinId): Promise<Colour[]> {
  const knownColours = colourRequests.get(skin)
  if (knownColours) return knownColours
  const colours = readColours(skin)
  colourRequests.set(skin, colours)
  colours.catch(() => colourRequests.delete(skin))
  return colours
}

async function readColours(skin: SkinId): Promise<Colour[]> {
  // `createImageBitmap` decodes the picture without blocking the page, unlike an image element.
  const file = await fetch(caseImageUrl(skin)).then(response => response.blob())
  const picture = await createImageBitmap(file)
  const context = drawScaledDown(picture)
  picture.close()

  const samples = bookcaseSkins[skin].slots.map(slot => meanColour(readPixels(context, wallAbove(slot))))
  context.canvas.width = context.canvas.height = 0 // Free the memory.
  return wallColours(samples)
}

function drawScaledDown(picture: ImageBitmap): CanvasRenderingContext2D {
  const scale = Math.min(1, canvasWidth / picture.width)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('canvas 2d not available')
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return context
}

function readPixels(context: CanvasRenderingContext2D, { x, y, w, h }: Box) {
  const toPixelsX = (percent: number) => Math.round(percent / 100 * context.canvas.width)
  const toPixelsY = (percent: number) => Math.round(percent / 100 * context.canvas.height)
  return context.getImageData(toPixelsX(x), toPixelsY(y), Math.max(1, toPixelsX(w)), Math.max(1, toPixelsY(h))).data
}

/** Returns a strip above a slot, where there is neither a book nor its shadow. */
const wallAbove = ({ x, y, w }: SlotBox): Box => ({ x: x + w / 4, y: y - 2.2, w: w / 2, h: 1.4 })

function meanColour(pixels: ArrayLike<number>): Rgb {
  const sum: Rgb = [0, 0, 0]
  for (let i = 0; i < pixels.length; i += 4) {
    for (const channel of [0, 1, 2] as const) sum[channel] += pixels[i + channel] ?? 0
  }
  return sum.map(total => total / (pixels.length / 4)) as Rgb
}

const luminance = ([r, g, b]: Rgb) => 0.2126 * r + 0.7152 * g + 0.0722 * b

/** Returns a colour for each slot: the median of its shelf, so that a leaf or lamp in front of one has no effect. */
export function wallColours(samples: readonly Rgb[]): Colour[] {
  const shelfColours = Array.from({ length: samples.length / slotsPerShelf }, (_, shelf) =>
    medianColour(samples.slice(shelf * slotsPerShelf, (shelf + 1) * slotsPerShelf)))
  if (shelfColours.every(colour => luminance(colour) < minLuminance)) throw new Error('case colours unreadable')
  const hexColours = shelfColours.map(colour => rgbToHex(colour).toLowerCase())
  return samples.map((_, slot) => hexColours[Math.floor(slot / slotsPerShelf)] as Colour)
}

function medianColour(colours: readonly Rgb[]): Rgb {
  const sorted = [...colours].sort((a, b) => luminance(a) - luminance(b))
  return sorted[Math.floor(sorted.length / 2)] as Rgb
}
