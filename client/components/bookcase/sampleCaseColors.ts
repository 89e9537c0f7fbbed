import { bookcaseSkins, type Box, type SkinId, type SlotBox } from '@contract/bookcases'
import { rgbToHex, type Rgb } from '@contract/colours'
import type { Colour } from '@contract/records'
import { caseImageUrl } from '@/utils/bookcase/bookcaseGeometry'

const sampleWidth = 400
const darkest = 8
const slotsPerShelf = 5

const results = new Map<SkinId, Promise<Colour[]>>()

/** Reads the colour of the back wall behind each slot from the picture, for marking empty slots. */
export function sampleCaseColors(skin: SkinId): Promise<Colour[]> {
  const known = results.get(skin)
  if (known) return known
  const sampling = readPicture(skin)
  results.set(skin, sampling)
  sampling.catch(() => results.delete(skin))
  return sampling
}

async function readPicture(skin: SkinId): Promise<Colour[]> {
  // Decoding a file doesn't block the page, unlike an image element.
  const file = await fetch(caseImageUrl(skin)).then(answer => answer.blob())
  const picture = await createImageBitmap(file)

  const scale = Math.min(1, sampleWidth / picture.width)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('canvas 2d not available')
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()

  const samples = bookcaseSkins[skin].slots.map(slot => {
    const { x, y, w, h } = wallAbove(slot)
    const across = (percent: number) => Math.round(percent / 100 * canvas.width)
    const down = (percent: number) => Math.round(percent / 100 * canvas.height)
    return meanColour(context.getImageData(across(x), down(y), Math.max(1, across(w)), Math.max(1, down(h))).data)
  })
  canvas.width = canvas.height = 0
  return wallColours(samples)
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

/** Returns one colour per shelf: the median of its slots, which ignores a leaf or lamp in front of one of them. */
export function wallColours(samples: readonly Rgb[]): Colour[] {
  const shelves = Array.from({ length: samples.length / slotsPerShelf }, (_, shelf) => samples
    .slice(shelf * slotsPerShelf, (shelf + 1) * slotsPerShelf)
    .sort((a, b) => luminance(a) - luminance(b))[2] as Rgb)
  if (shelves.every(shelf => luminance(shelf) < darkest)) throw new Error('case colours unreadable')
  const colours = shelves.map(shelf => rgbToHex(shelf).toLowerCase())
  return samples.map((_, slot) => colours[Math.floor(slot / slotsPerShelf)] as Colour)
}
