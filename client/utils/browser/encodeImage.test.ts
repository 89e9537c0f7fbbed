// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { base64ByteLength, encodePhotoJpeg, encodeSquareJpeg, fitLongSide } from './encodeImage'

// The last two cases are the limits: 2 px shrinks to 0.28 px and is raised to 1, while a side of 0
// makes both sides 0.
test.each([
  [4032, 3024, 1280, 1280, 960],
  [3024, 4032, 800, 600, 800],
  [640, 480, 1280, 640, 480],
  [9000, 2, 1280, 1280, 1],
  [0, 480, 1280, 0, 0],
])('scales %i × %i to fit into %i', (width, height, longSide, newWidth, newHeight) => {
  expect(fitLongSide(width, height, longSide)).toEqual({ width: newWidth, height: newHeight })
})

test('calculates the number of bytes in a base64 text', () => {
  expect(['TWFu', 'TWE=', 'TQ==', ''].map(base64ByteLength)).toEqual([3, 2, 1, 0])
})

/** A browser that only decodes a file at its full size, and whose JPEGs have 900,000 bytes at quality 1. */
function browserWithPicture(width: number, height: number) {
  const drawImage = vi.fn()
  const qualities: (number | undefined)[] = []
  const close = vi.fn()
  vi.stubGlobal('createImageBitmap', async (source: unknown) => {
    // The rejected `decode` below sends `loadScaledImage` to its full-size fallback, which passes
    // the file itself, so only a Blob gets a bitmap.
    if (!(source instanceof Blob)) throw new Error('not from an element')
    return { width, height, close }
  })
  vi.spyOn(HTMLImageElement.prototype, 'decode').mockRejectedValue(new Error('not this way'))
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage, fillRect: vi.fn() } as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockImplementation((_type, quality) => {
    qualities.push(quality as number)
    // Four base64 characters hold three bytes, so quality 1 gives 1,200,000 characters, or 900,000
    // bytes.
    return `data:image/jpeg;base64,${'A'.repeat(Math.round(Number(quality) * 1_200_000))}`
  })
  // Drops the source, which leaves the rectangle cut from the picture, followed by the one filled
  // on the canvas.
  return { qualities, close, drawn: () => drawImage.mock.calls[0]?.slice(1) }
}

test('reduces the quality of a photo until the file is small enough', async () => {
  const { qualities, close, drawn } = browserWithPicture(4000, 3000)
  const text = await encodePhotoJpeg(new Blob(), 800, 500_000)
  // 738,000 and 630,000 bytes are over the budget. 495,000 fit, so 0.4 isn't tried.
  expect(qualities).toEqual([0.82, 0.7, 0.55])
  expect(base64ByteLength(text)).toBe(495_000)
  expect(drawn()).toEqual([0, 0, 4000, 3000, 0, 0, 800, 600])
  expect(close).toHaveBeenCalledOnce()
})

test('returns the square in the middle of a photo, even if the file can\'t be made small enough', async () => {
  const { qualities, drawn } = browserWithPicture(1000, 1536)
  expect(base64ByteLength(await encodeSquareJpeg(new Blob(), 512, 300_000))).toBe(360_000)
  // Even 0.4 gives 360,000 bytes, more than the 300,000 allowed, and this last attempt is
  // returned.
  expect(qualities).toEqual([0.85, 0.7, 0.55, 0.4])
  // The crop starts at (1536 − 1000) / 2 = 268, so the same height is cut off above and below.
  expect(drawn()).toEqual([0, 268, 1000, 1000, 0, 0, 512, 512])
})

test('throws an error without an API error code if the file isn\'t a picture', async () => {
  // A DOMException has a numeric `code` of its own, so the last check fails if this error is
  // passed on unwrapped.
  vi.stubGlobal('createImageBitmap', async () => { throw new DOMException('no picture', 'InvalidStateError') })
  vi.spyOn(HTMLImageElement.prototype, 'decode').mockRejectedValue(new Error('no picture'))
  const fault = await encodePhotoJpeg(new Blob()).catch((error: unknown) => error)
  expect(fault).toBeInstanceOf(Error)
  expect(fault).not.toHaveProperty('code')
})
