// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { saveImageFile, shareImageFile } from './files'

// `browser` installs fake timers, which would otherwise stay active in the next test.
afterEach(() => { vi.useRealTimers() })

function browser(share?: () => Promise<void>) {
  // Keeps the delayed revocation of the URL after a download from running in real time.
  vi.useFakeTimers()
  vi.stubGlobal('navigator', share ? { share, canShare: () => true } : {})
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:card')
  vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
  const downloads: string[] = []
  // Needs a `function`, since an arrow function has no `this` for the clicked link. Its name is
  // recorded instead of starting a download.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push(this.download)
  })
  return downloads
}

/**
 * Rejects only when called, so there is no unhandled rejection while the table is built.
 */
const fail = (name: string) => () => Promise.reject(new DOMException('', name))

// A cancelled share must not lead to a download, whereas a refused one falls back to it.
test.each([
  ['shares the file', () => Promise.resolve(), 'shared', []],
  ['is closed by the reader', fail('AbortError'), 'cancelled', []],
  ['is still open', fail('InvalidStateError'), 'cancelled', []],
  ['is refused', fail('NotAllowedError'), 'downloaded', ['card.png']],
  ['is missing', undefined, 'downloaded', ['card.png']],
])('sharing a picture reports the outcome if the share sheet %s', async (_, share, outcome, expected) => {
  const downloads = browser(share)
  expect(await shareImageFile(new Blob(), 'card.png', 'A card')).toBe(outcome)
  expect(downloads).toEqual(expected)
})

test('saving downloads the file, even if it could be shared', async () => {
  const downloads = browser(() => Promise.resolve())
  expect(await saveImageFile(new Blob(), 'card.png')).toBe(true)
  expect(downloads).toEqual(['card.png'])
  expect(document.querySelector('a')).toBeNull()
})
