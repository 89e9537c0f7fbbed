/*
 * Renders a stamp's SVG to an image and prints it, rotated about its centre, onto whatever the
 * canvas already holds.
 */
import { rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { stampSvg, type StampSvgOptions } from '@/utils/stamps/stampSvg'

interface StampDrawing extends Omit<StampSvgOptions, 'size'> {
  kind: string
  /** Centre of the stamp. */
  x: number
  y: number
  size: number
  /** In degrees. */
  rotate: number
  alpha?: number
}

export async function drawStampImage(ctx: Context, stamp: StampDrawing) {
  const { kind, x, y, size, rotate, alpha = 1, ...svgOptions } = stamp
  const canvasScale = ctx.getTransform().a
  // The image has twice the pixels that the stamp covers: size 44 at scale 2.6145 gives 2 * 115 =
  // 230. The scale must be read before the rotation, which would change `a`.
  const sharpImageSize = 2 * Math.round(size * canvasScale)
  const image = await svgToImage(stampSvg(kind, { ...svgOptions, size: sharpImageSize }))
  ctx.save()
  ctx.globalCompositeOperation = 'multiply' // Ink darkens the paper.
  ctx.globalAlpha = alpha
  rotateAbout(ctx, x, y, rotate)
  ctx.drawImage(image, x - size / 2, y - size / 2, size, size)
  ctx.restore()
}
