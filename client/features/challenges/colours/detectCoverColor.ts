import { dominantColor, generatedCoverColour } from '@contract/colours'
import type { Book, Colour } from '@contract/records'
import { loadCoverImage } from '@/components/share/engine/covers'

const [width, height] = [40, 60]

/** The colour that most of a book's cover has; where no picture can be read, that of the cover drawn for its title. */
export async function detectCoverColor({ title, coverUrl }: Pick<Book, 'title' | 'coverUrl'>): Promise<Colour> {
  const picture = coverUrl && await loadCoverImage(coverUrl)
  return (picture && colourOf(picture)) || generatedCoverColour(title)
}

function colourOf(picture: HTMLImageElement): Colour | null {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })
  if (!ctx) return null
  try {
    ctx.drawImage(picture, 0, 0, width, height)
    return dominantColor(ctx.getImageData(0, 0, width, height).data, width, height)
  } catch {
    return null // Another site's picture, which it doesn't let us read.
  }
}
