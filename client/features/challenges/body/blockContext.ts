import type { Context } from '@/components/share/engine/canvas'
import { designWidth } from '@/components/share/engine/formats'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawStyledText, type TextStyle } from '@/components/share/engine/text'

/** A part of a share image, whose height is known before it is painted. */
export interface CardBlock {
  height: number
  paint: (top: number) => void | Promise<void>
}

/** Data for creating blocks. The canvas is scaled to design units, so that all images are 360 wide. */
export interface BlockContext extends Pick<CardDrawContext, 'ctx' | 'palette'> {
  keepFreeOfStars: CardDrawContext['keepFree']
  /** Scale of texts and tiles, which is 1 in the tallest format. */
  scale: number
}

export const contentLeft = 24
export const contentWidth = designWidth - 2 * contentLeft
export const contentRight = contentLeft + contentWidth
export const cardCentreX = designWidth / 2

interface AlignedTextStyle extends TextStyle {
  align?: CanvasTextAlign
  baseline?: CanvasTextBaseline
}

export function drawText(
  ctx: Context, text: string, x: number, y: number,
  { align = 'left', baseline = 'alphabetic', ...style }: AlignedTextStyle,
) {
  ctx.save()
  ctx.textAlign = align
  ctx.textBaseline = baseline
  drawStyledText(ctx, text, x, y, style)
  ctx.restore()
}

export const wordsOf = (text: string) => text.split(/\s+/)

interface RingStyle {
  colour: string
  lineWidth: number
  lineCap?: CanvasLineCap
  /** Part of the ring that is drawn, clockwise from the top. By default, the whole ring is drawn. */
  fraction?: number
}

export function strokeRing(
  ctx: Context, centreX: number, centreY: number, radius: number,
  { colour, lineWidth, lineCap = 'butt', fraction = 1 }: RingStyle,
) {
  const topAngle = -Math.PI / 2
  ctx.save()
  ctx.beginPath()
  ctx.arc(centreX, centreY, radius, topAngle, topAngle + 2 * Math.PI * Math.min(1, fraction))
  ctx.strokeStyle = colour
  ctx.lineWidth = lineWidth
  ctx.lineCap = lineCap
  ctx.stroke()
  ctx.restore()
}
