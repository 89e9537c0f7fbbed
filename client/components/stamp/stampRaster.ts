import { svgUrl } from '@/utils/browser/svgUrl'

/** Pictures of stamps by their look. Every look is drawn once, for as long as the app is open. */
export const stampRasterCache = new Map<string, string>()

/** Sharp on phones with up to three pixels for one. */
const pixelRatio = 3

/** Turns a stamp on the page into a plain picture: its noise is costly for a phone to paint again and again. */
export async function rasterizeStamp(key: string, stamp: SVGSVGElement, size: number): Promise<string | undefined> {
  const known = stampRasterCache.get(key)
  if (known) return known
  const definitions = document.getElementById('tpT')?.closest('svg')
  if (!definitions) return undefined

  const pixels = size * pixelRatio
  const copy = stamp.cloneNode(true) as SVGSVGElement
  copy.removeAttribute('style')
  copy.setAttribute('width', String(pixels))
  copy.setAttribute('height', String(pixels))
  copy.prepend(...definitions.cloneNode(true).childNodes)

  const image = new Image()
  image.src = svgUrl(new XMLSerializer().serializeToString(copy))
  await image.decode()

  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = pixels
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.drawImage(image, 0, 0, pixels, pixels)
  const url = canvas.toDataURL('image/png')
  stampRasterCache.set(key, url)
  return url
}
