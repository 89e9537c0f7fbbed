/** Maximum size of a picture in bytes. The server always accepts this size. */
const defaultBudget = 380_000

interface Size {
  width: number
  height: number
}

/** Scales a size down so that its longer side fits, but never up. */
export function fitLongSide(width: number, height: number, longSide = 1280): Size {
  if (width <= 0 || height <= 0) return { width: 0, height: 0 }
  const scale = Math.min(1, longSide / Math.max(width, height))
  const scaled = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: scaled(width), height: scaled(height) }
}

/** Number of bytes in a base64 text. */
export function base64ByteLength(text: string): number {
  const padding = /={0,2}$/.exec(text)?.[0].length ?? 0
  return Math.floor(text.length * 3 / 4) - padding
}

/** Converts a picture to a base64 JPEG, and keeps its proportions. */
export async function encodePhotoJpeg(file: Blob, longSide = 1280, budget = defaultBudget): Promise<string> {
  const bitmap = await loadScaledImage(file, longSide)
  const wholePicture = { x: 0, y: 0, width: bitmap.width, height: bitmap.height }
  const canvas = drawAndClose(bitmap, wholePicture, fitLongSide(bitmap.width, bitmap.height, longSide))
  return toJpeg(canvas, 0.82, budget)
}

/** Converts the square in the middle of a picture to a base64 JPEG. */
export async function encodeSquareJpeg(file: Blob, side = 512, budget = defaultBudget): Promise<string> {
  // The square is only a part of the picture, so load more pixels than the result has.
  const bitmap = await loadScaledImage(file, side * 3)
  const shortSide = Math.min(bitmap.width, bitmap.height)
  const square = {
    x: (bitmap.width - shortSide) / 2, y: (bitmap.height - shortSide) / 2, width: shortSide, height: shortSide,
  }
  return toJpeg(drawAndClose(bitmap, square, { width: side, height: side }), 0.85, budget)
}

/** Loads a picture at a reduced size to save memory, or at its full size if the browser can't reduce it. */
export async function loadScaledImage(file: Blob, longSide: number): Promise<ImageBitmap> {
  const url = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.decoding = 'async'
    image.src = url
    await image.decode()
    const size = fitLongSide(image.naturalWidth, image.naturalHeight, longSide)
    // createImageBitmap returns an empty picture for an SVG without a size.
    const canResizeDirectly = file.type !== 'image/svg+xml'
    const resizedImage = canResizeDirectly ? await resizeDirectly(image, size) : null
    return resizedImage ?? await resizeWithCanvas(image, size)
  } catch {
    return await loadFullSizeImage(file)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** Returns null in web views that ignore the requested size. */
async function resizeDirectly(image: HTMLImageElement, { width, height }: Size): Promise<ImageBitmap | null> {
  const bitmap = await createImageBitmap(image, { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' })
  const hasRequestedSize = bitmap.width === width && bitmap.height === height
  if (hasRequestedSize) return bitmap
  bitmap.close()
  return null
}

function resizeWithCanvas(image: HTMLImageElement, size: Size): Promise<ImageBitmap> {
  const wholePicture = { x: 0, y: 0, width: image.naturalWidth, height: image.naturalHeight }
  return createImageBitmap(drawPart(image, wholePicture, size))
}

/** Has no `code`, unlike the browser's own error, so that callers don't mistake it for an API error. */
export class NotAPictureError extends Error {}

const loadFullSizeImage = (file: Blob): Promise<ImageBitmap> => createImageBitmap(file).catch(cause => {
  throw new NotAPictureError('not a picture', { cause })
})

function drawAndClose(bitmap: ImageBitmap, part: Size & { x: number, y: number }, size: Size) {
  try {
    return drawPart(bitmap, part, size)
  } finally {
    bitmap.close()
  }
}

function drawPart(source: CanvasImageSource, part: Size & { x: number, y: number }, { width, height }: Size) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('canvas 2d not available')
  // JPEG has no transparency. Without a background, transparent parts would turn black.
  context.fillStyle = '#FFFFFF'
  context.fillRect(0, 0, width, height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, part.x, part.y, part.width, part.height, 0, 0, width, height)
  return canvas
}

/** Converts to JPEG with the best quality that fits the budget. If none fits, uses the lowest quality. */
function toJpeg(canvas: HTMLCanvasElement, bestQuality: number, budget: number): string {
  let base64 = ''
  for (const quality of [bestQuality, 0.7, 0.55, 0.4]) {
    base64 = canvas.toDataURL('image/jpeg', quality).split(',')[1] ?? ''
    if (base64ByteLength(base64) <= budget) break
  }
  return base64
}
