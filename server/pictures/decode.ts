import sharp, { type Sharp } from 'sharp'
import type { ErrorCode } from '@contract/errors'
import { ApiError } from '../http/errors'

const maxPhotoBytes = 1_000_000
/** Enough for photos from a phone. */
const maxPixels = 25_000_000
/** Each scan of a JPEG decodes the whole picture, but takes only a few bytes. Real pictures have about ten scans. */
const maxScans = 100

const supportedFormats = ['jpeg', 'png', 'webp', 'gif'] as const
type Format = typeof supportedFormats[number]

// All other formats are blocked in this process: an SVG of 300 bytes can take a minute to render.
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

/** Decodes a reader's photo from base64. Its content must be a JPEG; file names and declared types don't matter. */
export async function decodeJpeg(
  base64: string, invalidCode: ErrorCode = 'invalid_image', tooLargeCode: ErrorCode = 'image_too_large',
): Promise<DecodedPicture> {
  const bytes = Buffer.from(base64, 'base64')
  if (bytes.length > maxPhotoBytes) throw new ApiError(tooLargeCode)
  const picture = await decodePicture(bytes, ['jpeg'])
  if (!picture) throw new ApiError(invalidCode)
  return picture
}

/** Checks a picture by decoding all of it. Returns null if it is too large or broken, or has another format. */
export async function decodePicture(
  bytes: Buffer, allowed: readonly Format[] = supportedFormats,
): Promise<DecodedPicture | null> {
  try {
    const picture = sharp(bytes, { limitInputPixels: maxPixels, failOn: 'error' })
    // This reads only the header, so a wrong format or too many pixels are noticed before decoding.
    const { format, width, height } = await picture.metadata()
    const isAllowed = allowed.some(allowedFormat => allowedFormat === format)
    const hasTooManyScans = format === 'jpeg' && countScans(bytes) > maxScans
    if (!isAllowed || hasTooManyScans) return null
    await requireReadablePixels(picture)
    return { bytes, width, height }
  } catch {
    return null
  }
}

const requireReadablePixels = (picture: Sharp) => picture.resize({ width: 1 }).toBuffer()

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
