/*
 * Tests which files `decodePicture` turns away and which it accepts, using pictures that are
 * generated on the spot. Rejections are timed too, because some of these files are small but slow
 * to decode in full. The last test goes on to `preparePicture`, since a photo must get through
 * both steps to be stored.
 */
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { decodePicture } from './decode'
import { preparePicture } from './store'

const plainPicture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#3B5BA5' } })

/** A progressive JPEG that repeats its last scan 20,000 times. */
async function jpegWithManyScans(): Promise<Buffer> {
  const jpeg = await plainPicture(3000, 3000).jpeg({ progressive: true }).toBuffer()
  // A JPEG ends with a marker of two bytes. The copies of the last scan go before it, so that they
  // belong to the picture and exceed the limit of 100 scans.
  const end = jpeg.length - 2
  const scan = jpeg.subarray(jpeg.lastIndexOf(Buffer.from([0xFF, 0xDA])), end)
  return Buffer.concat([jpeg.subarray(0, end), ...Array<Buffer>(20_000).fill(scan), jpeg.subarray(end)])
}

const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="4000">
  <filter id="blur"><feGaussianBlur stdDeviation="400"/></filter><rect width="4000" height="4000" filter="url(#blur)"/></svg>`

// 6000 × 5000 is 30 million pixels, above the limit of 25 million. The truncated file still has
// its whole header, so the damage shows only when the pixels are decoded.
it.each<[string, () => Promise<Buffer> | Buffer]>([
  ['an SVG', () => Buffer.from(svg)],
  ['a TIFF', () => plainPicture(20, 30).tiff().toBuffer()],
  ['a picture with too many pixels', () => plainPicture(6000, 5000).png().toBuffer()],
  ['a JPEG with too many scans', jpegWithManyScans],
  ['a truncated file', async () => (await plainPicture(200, 300).jpeg().toBuffer()).subarray(0, -20)],
])('rejects %s within a second', async (_, make) => {
  const bytes = await make()
  const startedAt = performance.now()
  expect(await decodePicture(bytes)).toBeNull()
  expect(performance.now() - startedAt).toBeLessThan(1000)
})

it('accepts JPEG, PNG, WebP and GIF', async () => {
  const formats = ['jpeg', 'png', 'webp', 'gif'] as const
  const sizes = await Promise.all(formats.map(async format =>
    decodePicture(await plainPicture(20, 30).toFormat(format).toBuffer())))
  // A rejected format stays in the list as null, so a failure shows which of the four it was.
  expect(sizes.map(picture => picture && [picture.width, picture.height])).toEqual(formats.map(() => [20, 30]))
})

it('accepts a photo with stray bytes, which some cameras write', async () => {
  const photo = await plainPicture(200, 300).jpeg({ progressive: true }).toBuffer()
  const index = photo.lastIndexOf(Buffer.from([0xFF, 0xC4]))
  // The 50 bytes go right before the marker of the last Huffman table, where a decoder must skip
  // them to find the next segment.
  const photoWithStrayBytes = Buffer.concat([photo.subarray(0, index), Buffer.alloc(50, 7), photo.subarray(index)])
  const decoded = await decodePicture(photoWithStrayBytes)
  const { sizes } = await preparePicture(decoded ?? expect.fail('The photo was rejected.'), 'avatar')
  // An avatar is 512 wide at most, but this photo has a width of 200 and is not enlarged.
  expect(sizes.map(({ width }) => width)).toEqual([200])
})
