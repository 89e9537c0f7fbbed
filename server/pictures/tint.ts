import sharp from 'sharp'

const width = 40
const height = 60
const channels = 4

/** The main colour of a picture: the mean of the commonest kind of pixel, the edges left out. */
export async function mainColour(picture: Buffer): Promise<string | null> {
  const pixels = await sharp(picture).resize(width, height, { fit: 'fill' }).toColourspace('srgb').ensureAlpha().raw()
    .toBuffer()
  return commonestColour(pixels)
}

interface Bucket { count: number, red: number, green: number, blue: number }

/** Of 40 × 60 pixels with four channels each. */
export function commonestColour(pixels: Uint8Array): string | null {
  const buckets = new Map<number, Bucket>()
  for (let y = 3; y < height - 3; y++) {
    for (let x = 2; x < width - 2; x++) {
      const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray((y * width + x) * channels)
      if (alpha < 255) continue
      const key = red >> 5 << 6 | green >> 5 << 3 | blue >> 5
      const bucket = buckets.get(key) ?? { count: 0, red: 0, green: 0, blue: 0 }
      buckets.set(key, bucket)
      bucket.count++
      bucket.red += red
      bucket.green += green
      bucket.blue += blue
    }
  }
  let fullest: Bucket | null = null
  // A map keeps the order in which the buckets were met, so the first one wins a tie.
  for (const bucket of buckets.values()) if (!fullest || bucket.count > fullest.count) fullest = bucket
  if (!fullest) return null
  const { count, red, green, blue } = fullest
  return `#${[red, green, blue].map(sum => Math.round(sum / count).toString(16).padStart(2, '0')).join('').toUpperCase()}`
}
