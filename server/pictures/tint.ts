import sharp from 'sharp'
import { dominantColor } from '@contract/colours'

const width = 40
const height = 60
const opaque = 255

/** The main colour of a picture; null for a transparent one. Made small as browsers do it, who look for it as well. */
export async function mainColour(picture: Buffer): Promise<string | null> {
  const pixels = await sharp(picture, { failOn: 'none' }).resize(width, height, { fit: 'fill', kernel: 'linear' }).toColourspace('srgb')
    .ensureAlpha().raw().toBuffer()
  return dominantColor(pixels, width, height, opaque)
}
