import sharp from 'sharp'
import type { ErrorCode } from '@contract/errors'
import { ApiError } from '../http/errors'

const largestPhoto = 1_000_000
/** What the camera of a phone makes. */
const mostPixels = 25_000_000
/** Each scan goes over the whole picture, and a few bytes are enough for one. Real pictures have about ten. */
const mostScans = 100

const formats = ['jpeg', 'png', 'webp', 'gif'] as const
type Format = typeof formats[number]

// Nothing else is ever opened in this process: a drawing of 300 bytes can ask for a minute of work.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({
  operation: ['VipsForeignLoadJpegBuffer', 'VipsForeignLoadPngBuffer', 'VipsForeignLoadWebpBuffer',
    'VipsForeignLoadNsgifBuffer'],
})

export interface DecodedPicture {
  bytes: Buffer
  width: number
  height: number
}

/** A photo that a reader sends, as base64. What it is shows in its content, never in a name or type. */
export async function decodeJpeg(
  base64: string, invalid: ErrorCode = 'invalid_image', tooLarge: ErrorCode = 'image_too_large',
): Promise<DecodedPicture> {
  const bytes = Buffer.from(base64, 'base64')
  if (bytes.length > largestPhoto) throw new ApiError(tooLarge)
  const picture = await decodePicture(bytes, ['jpeg'])
  if (!picture) throw new ApiError(invalid)
  return picture
}

/** A picture of a common format, read to its last pixel; null when it is none, too large, or broken. */
export async function decodePicture(
  bytes: Buffer, allowed: readonly Format[] = formats,
): Promise<DecodedPicture | null> {
  try {
    const picture = sharp(bytes, { limitInputPixels: mostPixels, failOn: 'error' })
    // This reads no more than the head: what we don't want costs nothing.
    const { format, width, height } = await picture.metadata()
    if (!allowed.some(each => each === format) || (format === 'jpeg' && scansOf(bytes) > mostScans)) return null
    await picture.resize({ width: 1 }).toBuffer()
    return { bytes, width, height }
  } catch {
    return null
  }
}

const scanMarker = Buffer.from([0xFF, 0xDA])

function scansOf(jpeg: Buffer): number {
  let scans = 0
  for (let at = jpeg.indexOf(scanMarker); at >= 0; at = jpeg.indexOf(scanMarker, at + 1)) scans++
  return scans
}
