// Import single modules, since the main entry includes all other kinds of barcodes.
import BinaryBitmap from '@zxing/library/esm/core/BinaryBitmap'
import GlobalHistogramBinarizer from '@zxing/library/esm/core/common/GlobalHistogramBinarizer'
import EAN13Reader from '@zxing/library/esm/core/oned/EAN13Reader'
import RGBLuminanceSource from '@zxing/library/esm/core/RGBLuminanceSource'

const reader = new EAN13Reader()
const canvas = document.createElement('canvas')
const context = canvas.getContext('2d', { willReadFrequently: true })

/** Reads the barcode in the current frame of a video, if there is one. */
export function decodeEan13(video: HTMLVideoElement): string[] {
  const { videoWidth: width, videoHeight: height } = video
  if (!context || !width || !height) return []
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
  context.drawImage(video, 0, 0)
  const pixels = context.getImageData(0, 0, width, height).data
  const source = new RGBLuminanceSource(greyLevels(pixels), width, height)
  const bitmap = new BinaryBitmap(new GlobalHistogramBinarizer(source))
  try {
    return [reader.decode(bitmap).getText()]
  } catch {
    return [] // The library throws if there is no barcode.
  }
}

function greyLevels(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const levels = new Uint8ClampedArray(pixels.length / 4)
  for (let index = 0; index < levels.length; index++) {
    const offset = index * 4
    const [red, green, blue] = [pixels[offset] ?? 0, pixels[offset + 1] ?? 0, pixels[offset + 2] ?? 0]
    levels[index] = (red + 2 * green + blue) / 4
  }
  return levels
}
