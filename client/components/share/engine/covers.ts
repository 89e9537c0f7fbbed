/*
 * Loads book covers and draws them on a canvas, with a generated title cover as the fallback.
 * Requests are shared through a map, so a cover that appears on several cards is loaded once,
 * until the reader changes.
 */
import { sizedCoverUrl } from '@/core/coverUrls'
import { readerChanged } from '@/stores/events'
import { titleCoverSvg } from '@/utils/covers/titleCover'
import { fillWithShadow, loadImage, rotateAbout, roundedRectPath, svgToImage, type Context } from './canvas'

const coverPixels = 384
/**
 * Keeps promises instead of images, so that calls during a download join it. A null for a
 * single-pixel picture is kept as well, unlike a failed request.
 */
const imageRequests = new Map<string, Promise<HTMLImageElement | null>>()

readerChanged.on(() => imageRequests.clear())

/** Loads a cover for a canvas. Returns null if there is none. */
export async function loadCoverImage(url: string): Promise<HTMLImageElement | null> {
  const sizedUrl = sizedCoverUrl(url, coverPixels)
  if (!sizedUrl) return null
  const request = imageRequests.get(sizedUrl) ?? requestCover(sizedUrl)
  imageRequests.set(sizedUrl, request)
  return request
}

async function requestCover(sizedUrl: string): Promise<HTMLImageElement | null> {
  try {
    const image = await loadImage(sizedUrl)
    const hasCover = image.naturalWidth > 1 // Some catalogues return a single pixel for a missing cover.
    return hasCover ? image : null
  } catch {
    imageRequests.delete(sizedUrl) // Allow another attempt.
    return null
  }
}

export const shareCoverSvg = (title: string, author?: string | null) => titleCoverSvg(title, author, 200)

export interface ShareCoverBook {
  title: string
  author?: string | null
  coverUrl?: string | null
}

export async function drawBookCover(
  ctx: Context, { title, author, coverUrl }: ShareCoverBook, x: number, y: number, width: number,
  options: { rotate?: number, radius?: number, shadow?: boolean } = {},
) {
  const { rotate: degrees = 0, radius = 0.06 * width, shadow: hasShadow } = options
  const height = 1.5 * width
  const loadedCover = coverUrl ? await loadCoverImage(coverUrl) : null
  const picture = loadedCover ?? await svgToImage(shareCoverSvg(title, author))

  // Both pictures are awaited before this point, so no other drawing can run between saving and
  // restoring.
  ctx.save()
  rotateAbout(ctx, x + width / 2, y + height / 2, degrees)
  roundedRectPath(ctx, x, y, width, height, radius)
  // The shadow must come before the clip, which would cut it off at the edge of the cover.
  if (hasShadow) fillWithShadow(ctx, '#000', { colour: 'rgba(0,0,0,.35)', blur: 0.18 * width, offsetY: 0.08 * width })
  ctx.clip()
  ctx.drawImage(picture, x, y, width, height)
  ctx.restore()
}
