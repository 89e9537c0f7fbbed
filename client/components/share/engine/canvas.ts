/*
 * Provides the basic canvas operations of the share cards: creating and exporting a canvas,
 * loading pictures, and drawing shapes and shadows. The path helpers only leave a current path
 * behind, which the caller then fills, strokes or clips. Shadows and rotations stay in effect
 * until the caller restores the context.
 */
import { hexToRgb } from '@contract/colours'
import type { Colour } from '@contract/records'
import { svgUrl } from '@/utils/browser/svgUrl'

export type Context = CanvasRenderingContext2D

export function createShareCanvas(width: number, height: number) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error('canvas 2d not available')
  // Keep the same letter spacing at every scale.
  ctx.textRendering = 'geometricPrecision'
  return { canvas, ctx }
}

export function canvasToPng(canvas: HTMLCanvasElement): Promise<Blob> {
  return new Promise((resolve, reject) => {
    // `toBlob` reports a failure by passing null, which becomes a rejection here.
    canvas.toBlob(png => {
      if (png) resolve(png)
      else reject(new Error('toBlob failed'))
    }, 'image/png')
  })
}

export const svgToImage = (svg: string) => loadImage(svgUrl(svg))

/** Loads a picture with CORS, so that a canvas with it can be exported. */
export async function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image()
  // Has to be set before `src`, which starts the request.
  image.crossOrigin = 'anonymous'
  image.decoding = 'async'
  image.src = url
  await image.decode()
  return image
}

export const hexToRgba = (colour: Colour, alpha: number) => `rgba(${hexToRgb(colour).join(',')},${alpha})`

export function roundedRectPath(ctx: Context, x: number, y: number, w: number, h: number, radius: number) {
  ctx.beginPath()
  // Starts after the rounded part of the top left corner, which the last arc draws.
  ctx.moveTo(x + radius, y)
  ctx.arcTo(x + w, y, x + w, y + h, radius)
  ctx.arcTo(x + w, y + h, x, y + h, radius)
  ctx.arcTo(x, y + h, x, y, radius)
  ctx.arcTo(x, y, x + w, y, radius)
  ctx.closePath()
}

export function fillDisc(ctx: Context, x: number, y: number, radius: number, colour: string) {
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  ctx.fillStyle = colour
  ctx.fill()
}

export function drawHorizontalLine(ctx: Context, x1: number, x2: number, y: number, colour: string, lineWidth: number) {
  ctx.beginPath()
  ctx.moveTo(x1, y)
  ctx.lineTo(x2, y)
  ctx.strokeStyle = colour
  ctx.lineWidth = lineWidth
  ctx.stroke()
}

/** Adds a shadow to everything drawn next. Shadows ignore the scale of the canvas, so it is applied here. */
export function castShadow(ctx: Context, colour: string, blur: number, offsetY: number) {
  // The hypotenuse gives the scale even on a rotated canvas: at scale 2 and 30°, `a` is 1.73 and
  // `b` is 1, which makes 2.
  const { a, b } = ctx.getTransform()
  const scale = Math.hypot(a, b)
  ctx.shadowColor = colour
  ctx.shadowBlur = blur * scale
  ctx.shadowOffsetY = offsetY * scale
}

export function fillWithShadow(
  ctx: Context, fill: Colour, { colour, blur, offsetY }: { colour: string, blur: number, offsetY: number },
) {
  // Restoring removes the shadow but keeps the current path, so `drawBookCover` can clip to the
  // same path afterwards.
  ctx.save()
  castShadow(ctx, colour, blur, offsetY)
  ctx.fillStyle = fill
  ctx.fill()
  ctx.restore()
}

/** Rotates everything drawn next around a point. */
export function rotateAbout(ctx: Context, x: number, y: number, degrees: number) {
  // The calls affect points in reverse order: the centre moves to the origin, the rotation
  // follows, and the centre moves back.
  ctx.translate(x, y)
  ctx.rotate(degrees * Math.PI / 180)
  ctx.translate(-x, -y)
}
