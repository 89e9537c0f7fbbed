import sharp from 'sharp'
import type { ErrorCode } from '@contract/errors'
import { ApiError } from '../http/errors'

const largestPhoto = 1_000_000
const mostPixels = 40_000_000

export interface Decoded {
  bytes: Buffer
  width: number
  height: number
}

/** A photo that a reader sends, as base64. What it is shows in its content, never in a name or type. */
export async function decodeJpeg(
  base64: string, invalid: ErrorCode = 'invalid_image', tooLarge: ErrorCode = 'image_too_large',
): Promise<Decoded> {
  const bytes = Buffer.from(base64, 'base64')
  if (bytes.length > largestPhoto) throw new ApiError(tooLarge)
  const picture = await decode(bytes)
  if (picture?.format !== 'jpeg') throw new ApiError(invalid)
  return picture
}

/** A picture of any common format, read to its last pixel; null when it is none, or broken. */
export async function decode(bytes: Buffer): Promise<Decoded & { format?: string } | null> {
  try {
    const picture = sharp(bytes, { limitInputPixels: mostPixels, failOn: 'error' })
    const { format, width, height } = await picture.metadata()
    await picture.stats()
    return { bytes, format, width, height }
  } catch {
    return null
  }
}
