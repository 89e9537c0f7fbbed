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
export interface BlockContext extends Pick<CardDrawContext, 'ctx' | 'palette' | 'keepFree'> {
  /** Scale of texts and tiles, which is 1 in the tallest format. */
  scale: number
}

export const contentLeft = 24
export const contentWidth = designWidth - 2 * contentLeft
export const contentRight = contentLeft + contentWidth

interface AlignedTextStyle extends TextStyle {
  align?: CanvasTextAlign
  /** Whether `y` is the vertical centre of the text, not its baseline. */
  middle?: boolean
}

export function drawText(
  ctx: Context, text: string, x: number, y: number, { align = 'left', middle, ...style }: AlignedTextStyle,
) {
  ctx.save()
  ctx.textAlign = align
  ctx.textBaseline = middle ? 'middle' : 'alphabetic'
  drawStyledText(ctx, text, x, y, style)
  ctx.restore()
}

export const wordsOf = (text: string) => text.split(/\s+/)

/** Draws an arc from the top, clockwise. 1 is a full circle. */
export function strokeRing(
  ctx: Context, x: number, y: number, radius: number, fraction: number,
  { colour, lineWidth, round }: { colour: string, lineWidth: number, round?: boolean },
) {
  const topAngle = -Math.PI / 2
  ctx.save()
  ctx.beginPath()
  ctx.arc(x, y, radius, topAngle, topAngle + 2 * Math.PI * Math.min(1, fraction))
  ctx.strokeStyle = colour
  ctx.lineWidth = lineWidth
  ctx.lineCap = round ? 'round' : 'butt'
  ctx.stroke()
  ctx.restore()
}
