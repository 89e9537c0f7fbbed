import { sizedCoverUrl } from '@/core/coverUrls'
import { readerChanged } from '@/stores/events'
import { titleCoverSvg } from '@/utils/covers/titleCover'
import { castShadow, loadImage, rotateAbout, roundedRectPath, svgToImage, type Context } from './canvas'

const loads = new Map<string, Promise<HTMLImageElement | null>>()

readerChanged.on(() => loads.clear())

/** Loads a cover for a canvas. Returns null if there is none. */
export async function loadCoverImage(url: string): Promise<HTMLImageElement | null> {
  const sized = sizedCoverUrl(url, 384)
  if (!sized) return null
  const known = loads.get(sized)
  if (known) return known

  const load = loadImage(sized).then(
    // Some catalogues return a single pixel for a missing cover.
    image => image.naturalWidth > 1 ? image : null,
    () => {
      loads.delete(sized) // Allow another attempt.
      return null
    },
  )
  loads.set(sized, load)
  return load
}

export const shareCoverSvg = (title: string, author?: string | null) => titleCoverSvg(title, author, 200)

export interface ShareCoverBook {
  title: string
  author?: string | null
  coverUrl?: string | null
}

export interface CoverOptions {
  /** In degrees. */
  rotate?: number
  radius?: number
  shadow?: boolean
}

export async function drawBookCover(
  ctx: Context, { title, author, coverUrl }: ShareCoverBook, x: number, y: number, width: number,
  { rotate = 0, radius = 0.06 * width, shadow }: CoverOptions = {},
) {
  const height = 1.5 * width
  const picture = (coverUrl && await loadCoverImage(coverUrl)) || await svgToImage(shareCoverSvg(title, author))

  ctx.save()
  rotateAbout(ctx, x + width / 2, y + height / 2, rotate)
  roundedRectPath(ctx, x, y, width, height, radius)
  if (shadow) {
    ctx.save()
    castShadow(ctx, 'rgba(0,0,0,.35)', 0.18 * width, 0.08 * width)
    ctx.fillStyle = '#000'
    ctx.fill()
    ctx.restore()
  }
  ctx.clip()
  ctx.drawImage(picture, x, y, width, height)
  ctx.restore()
}
