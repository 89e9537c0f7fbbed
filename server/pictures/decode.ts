import sharp from 'sharp'
import type { ErrorCode } from '@contract/errors'
import { ApiError } from '../http/errors'

const maxPhotoBytes = 1_000_000
/** What the camera of a phone makes. */
const maxPixels = 25_000_000
/** Each scan goes over the whole picture, and a few bytes are enough for one. Real pictures have about ten. */
const maxScans = 100

const supportedFormats = ['jpeg', 'png', 'webp', 'gif'] as const
type Format = typeof supportedFormats[number]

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
  base64: string, invalidCode: ErrorCode = 'invalid_image', tooLargeCode: ErrorCode = 'image_too_large',
): Promise<DecodedPicture> {
  const bytes = Buffer.from(base64, 'base64')
  if (bytes.length > maxPhotoBytes) throw new ApiError(tooLargeCode)
  const picture = await decodePicture(bytes, ['jpeg'])
  if (!picture) throw new ApiError(invalidCode)
  return picture
}

/** A picture of a common format, read to its last pixel; null when it is none, too large, or broken. */
export async function decodePicture(
  bytes: Buffer, allowed: readonly Format[] = supportedFormats,
): Promise<DecodedPicture | null> {
  try {
    const picture = sharp(bytes, { limitInputPixels: maxPixels, failOn: 'error' })
    // This reads no more than the head: what we don't want costs nothing.
    const { format, width, height } = await picture.metadata()
    const isAllowed = allowed.some(allowedFormat => allowedFormat === format)
    const hasTooManyScans = format === 'jpeg' && countScans(bytes) > maxScans
    if (!isAllowed || hasTooManyScans) return null
    await picture.resize({ width: 1 }).toBuffer()
    return { bytes, width, height }
  } catch {
    return null
  }
}

const scanMarker = Buffer.from([0xFF, 0xDA])

function countScans(jpeg: Buffer): number {
  let scans = 0
  let index = jpeg.indexOf(scanMarker)
  while (index >= 0) {
    scans++
    index = jpeg.indexOf(scanMarker, index + 1)
  }
  return scans
}
