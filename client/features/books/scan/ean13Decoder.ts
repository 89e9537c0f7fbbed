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
  const source = new RGBLuminanceSource(greyLevels(context.getImageData(0, 0, width, height).data), width, height)
  try {
    return [reader.decode(new BinaryBitmap(new GlobalHistogramBinarizer(source))).getText()]
  } catch {
    return [] // The library throws if there is no barcode.
  }
}

function greyLevels(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const levels = new Uint8ClampedArray(pixels.length / 4)
  for (let index = 0; index < levels.length; index++) {
    const pixel = index * 4
    levels[index] = ((pixels[pixel] ?? 0) + 2 * (pixels[pixel + 1] ?? 0) + (pixels[pixel + 2] ?? 0)) / 4
  }
  return levels
}
