import { svgUrl } from '@/utils/browser/svgUrl'

/** Cached pictures of stamps, by kind, variant, size and opacity. */
export const stampRasterCache = new Map<string, string>()

/** Device pixel ratio for which the pictures are sharp. */
const pixelRatio = 3
const ringTextPathId = 'tpT'

/** Converts a stamp to a picture, since its noise filters are slow to paint on phones. */
export async function rasterizeStamp(key: string, stamp: SVGSVGElement, size: number): Promise<string | undefined> {
  const cachedPicture = stampRasterCache.get(key)
  if (cachedPicture) return cachedPicture
  const definitions = document.getElementById(ringTextPathId)?.closest('svg')
  if (!definitions) return undefined

  const pixels = size * pixelRatio
  const image = new Image()
  image.src = svgUrl(serializeStamp(stamp, definitions, pixels))
  await image.decode()

  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = pixels
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.drawImage(image, 0, 0, pixels, pixels)
  const picture = canvas.toDataURL('image/png')
  stampRasterCache.set(key, picture)
  return picture
}

/** Returns the stamp as a complete SVG, with the filters and text paths that it refers to. */
function serializeStamp(stamp: SVGSVGElement, definitions: SVGSVGElement, pixels: number): string {
  const copy = stamp.cloneNode(true) as SVGSVGElement
  copy.removeAttribute('style')
  copy.setAttribute('width', String(pixels))
  copy.setAttribute('height', String(pixels))
  copy.prepend(...definitions.cloneNode(true).childNodes)
  return new XMLSerializer().serializeToString(copy)
}
