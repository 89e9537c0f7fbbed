import { rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { stampSvg, type StampSvgOptions } from '@/utils/stamps/stampSvg'

interface Print extends Omit<StampSvgOptions, 'size'> {
  kind: string
  /** Centre of the stamp. */
  x: number
  y: number
  size: number
  /** In degrees. */
  rotate: number
  alpha?: number
}

export async function drawStampImage(ctx: Context, { kind, x, y, size, rotate, alpha = 1, ...look }: Print) {
  const pixels = 2 * Math.round(size * ctx.getTransform().a)
  const picture = await svgToImage(stampSvg(kind, { ...look, size: pixels }))
  ctx.save()
  ctx.globalCompositeOperation = 'multiply' // Ink darkens the paper.
  ctx.globalAlpha = alpha
  rotateAbout(ctx, x, y, rotate)
  ctx.drawImage(picture, x - size / 2, y - size / 2, size, size)
  ctx.restore()
}
