import { dominantColor, generatedCoverColour } from '@contract/colours'
import type { Book, Colour } from '@contract/records'
import { loadCoverImage } from '@/components/share/engine/covers'

const [sampleWidth, sampleHeight] = [40, 60]

/** Returns the main colour of a cover image, or the colour of the generated cover if there is no readable image. */
export async function detectCoverColor({ title, coverUrl }: Pick<Book, 'title' | 'coverUrl'>): Promise<Colour> {
  const image = coverUrl ? await loadCoverImage(coverUrl) : null
  const mainColour = image && mainColourOf(image)
  return mainColour ?? generatedCoverColour(title)
}

function mainColourOf(image: HTMLImageElement): Colour | null {
  const canvas = Object.assign(document.createElement('canvas'), { width: sampleWidth, height: sampleHeight })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })
  if (!ctx) return null
  try {
    ctx.drawImage(image, 0, 0, sampleWidth, sampleHeight)
    const pixels = ctx.getImageData(0, 0, sampleWidth, sampleHeight).data
    return dominantColor(pixels, sampleWidth, sampleHeight)
  } catch {
    return null // Other sites may forbid reading their pictures.
  }
}
