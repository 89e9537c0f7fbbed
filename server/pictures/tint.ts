import sharp from 'sharp'
import { dominantColor } from '@contract/colours'

const width = 40
const height = 60
const opaque = 255

/** Returns the main colour, or null for a transparent picture. The size is the same as in the client's calculation. */
export async function mainColour(picture: Buffer): Promise<string | null> {
  const pixels = await sharp(picture, { failOn: 'none' }).resize(width, height, { fit: 'fill', kernel: 'linear' }).toColourspace('srgb')
    .ensureAlpha().raw().toBuffer()
  return dominantColor(pixels, width, height, opaque)
}
