// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { setApiBase } from './api'
import { coverSrcset, coverUrlForCssPx, isCoverDecoded, markCoverDecoded, preloadCovers, sizedCoverUrl } from './coverUrls'

const api = 'https://api.example'
setApiBase(api)
/**
 * The key may contain only letters and digits. The variant `a-b` below doesn't match, so it gets
 * the base but no width.
 */
const shared = '/api/public/k/abcDEF1234567890abcDEF/cover/3'

afterEach(() => vi.stubGlobal('devicePixelRatio', 1))

// A width is chosen if it is at least as large as requested: 96 fits exactly, while 96.5 moves up
// to 192. Above the largest width, 385 falls back to 384.
test.for([
  ['/api/covers/1', 0, `${api}/api/covers/1?w=96`],
  ['/api/covers/1', 96, `${api}/api/covers/1?w=96`],
  ['/api/covers/1', 96.5, `${api}/api/covers/1?w=192`],
  ['/api/cover-photos/1', 385, `${api}/api/cover-photos/1?w=384`],
  [`${shared}?v=7`, 100, `${api}${shared}?v=7&w=192`],
  ['/api/public/k/a-b/cover/3', 100, `${api}/api/public/k/a-b/cover/3`],
  ['/api/avatars/1', 100, `${api}/api/avatars/1`],
  ['https://elsewhere.example/1.jpg', 100, 'https://elsewhere.example/1.jpg'],
  [null, 100, null],
] as const)('the URL of cover %s for %f px has a suitable width', ([url, px, sized]) => expect(sizedCoverUrl(url, px)).toBe(sized))

test('only covers from the server get a srcset', () => {
  expect(coverSrcset('/api/covers/1')).toBe([96, 192, 384].map(w => `${api}/api/covers/1?w=${w} ${w}w`).join(', '))
  expect(coverSrcset('https://elsewhere.example/1.jpg')).toBeUndefined()
})

// A ratio of 0 counts as 1, so 60 px fit into 96. A ratio of 4 is capped at 3, and 64 × 3 is
// exactly 192.
test.for([[0, 60, 96], [2, 56, 192], [4, 64, 192]])('covers suit a screen with a pixel ratio of %f', ([density, cssPx, width]) => {
  vi.stubGlobal('devicePixelRatio', density)
  expect(coverUrlForCssPx('/api/covers/1', cssPx ?? 0)).toBe(`${api}/api/covers/1?w=${width}`)
})

test('preloads a limited number of new covers, even if one fails', async () => {
  const requestedUrls: string[] = []
  vi.stubGlobal('Image', class {
    src = ''
    async decode() {
      requestedUrls.push(this.src)
      // The slash keeps cover 17 from failing, too.
      if (this.src.includes('/7?')) throw new Error('broken')
    }
  })
  const urls = Array.from({ length: 20 }, (_, i) => `/api/covers/${i}`)
  for (const url of urls.slice(0, 3)) markCoverDecoded(coverUrlForCssPx(url, 40))

  await preloadCovers([null, ...urls], 40, 15)
  // The null and the three decoded covers are skipped before the limit applies, so covers 3 to 17
  // are requested and 18 is left out.
  expect(requestedUrls).toHaveLength(15)
  expect([2, 7, 8, 17, 18].map(i => isCoverDecoded(urls[i], 40))).toEqual([true, false, true, true, false])
})
