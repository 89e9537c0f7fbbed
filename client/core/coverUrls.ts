import { coverWidths, type CoverWidth } from '@contract/keys'
import { apiAssetUrl } from './api'

type CoverUrl = string | null | undefined

const serverCoverPatterns = [/^\/api\/covers\//, /^\/api\/cover-photos\//, /^\/api\/public\/k\/[A-Za-z\d]+\/cover\/\d+/]

/** Whether the server offers this cover in several widths. */
export const isServerCoverPath = (url: CoverUrl): url is string =>
  !!url && serverCoverPatterns.some(pattern => pattern.test(url))

/** Returns the URL of the smallest version of a cover that is at least `px` pixels wide, or else of the largest. */
export function sizedCoverUrl(url: CoverUrl, px: number): string | null {
  if (!isServerCoverPath(url)) return apiAssetUrl(url)
  return withWidth(url, coverWidths.find(width => width >= px) ?? 384)
}

/** Returns all widths of a cover as a `srcset`, so that the browser can choose. */
export function coverSrcset(url: CoverUrl): string | undefined {
  if (!isServerCoverPath(url)) return undefined
  return coverWidths.map(width => `${withWidth(url, width)} ${width}w`).join(', ')
}

const withWidth = (url: string, width: CoverWidth) => apiAssetUrl(`${url}${url.includes('?') ? '&' : '?'}w=${width}`)

/** Returns the URL that suits this screen's pixel ratio. Ratios above 3 make no visible difference. */
export function coverUrlForCssPx(url: CoverUrl, cssPx: number): string | null {
  const pixelRatio = typeof window === 'undefined' ? 2 : Math.min(3, window.devicePixelRatio || 1)
  return sizedCoverUrl(url, cssPx * pixelRatio)
}

/** URLs of covers that the browser has already decoded. They are shown without a fade. */
const decodedCovers = new Set<string>()

const absoluteUrl = (url: string) => typeof location === 'undefined' ? url : new URL(url, location.href).href

export function isCoverDecoded(url: CoverUrl, cssPx: number): boolean {
  const sizedUrl = coverUrlForCssPx(url, cssPx)
  return sizedUrl !== null && decodedCovers.has(absoluteUrl(sizedUrl))
}

export function markCoverDecoded(sizedUrl: CoverUrl) {
  if (sizedUrl) decodedCovers.add(absoluteUrl(sizedUrl))
}

/** Loads and decodes up to `max` covers before they are shown. Resolves when all are done, and never rejects. */
export async function preloadCovers(
  urls: readonly CoverUrl[], cssPx: number, max = 15, priority: 'low' | 'high' | 'auto' = 'low',
): Promise<void> {
  if (typeof window === 'undefined') return
  const missingUrls = urls
    .map(url => coverUrlForCssPx(url, cssPx))
    .filter(url => url !== null)
    .filter(url => !decodedCovers.has(absoluteUrl(url)))
    .slice(0, max)
  await Promise.allSettled(missingUrls.map(async url => {
    const image = new Image()
    image.fetchPriority = priority
    image.src = url
    await image.decode()
    markCoverDecoded(url)
  }))
}
