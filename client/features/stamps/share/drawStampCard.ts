import { paintShareBackground, type ExclusionBox } from '@/components/share/engine/background'
import { castShadow, createShareCanvas, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, loadFonts, textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { drawLogoMark } from '@/components/share/engine/logo'
import { fittingSize, drawStyledText } from '@/components/share/engine/text'
import { recordTextBoxes } from '@/components/share/engine/textRecording'
import { creamText, type SharePalette } from '@/components/share/engine/themes'
import { drawStampCardFace, type StampCardFace } from './stampCardFace'
import { stampCardLayout, weekRowCount, type StampCardLayout } from './stampCardLayout'
import { paperColours } from './stampPaper'

export interface StampCardShareSpec extends StampCardFace {
  theme?: SharePalette
  format: ShareFormat
  /** Text beside the logo. */
  monthLabel: string
  showStats: boolean
  stats: readonly { value: string, label: string }[]
}

const gold = '#EBCB9C'

/** Draws a shared stamp card. The card comes first, because its texts decide where there is room for stars. */
export async function drawStampCard(spec: StampCardShareSpec): Promise<HTMLCanvasElement> {
  const layout = stampCardLayout(spec.format, weekRowCount(spec.month), spec.showStats)
  const { width, height, logo, card, scale } = layout
  const output = createShareCanvas(width, height)
  const layer = createShareCanvas(width, height)
  await loadFonts([displayFont(30), textFont(12, 600), textFont(12, 700), textFont(12, 800)])

  const { ctx } = layer
  const boxes: ExclusionBox[] = [{ x: logo.x, y: logo.y, w: logo.side, h: logo.side }, card]
  recordTextBoxes(ctx, boxes)
  await drawLogoMark(ctx, logo.x, logo.y, logo.side, gold)
  ctx.textAlign = 'right'
  ctx.textBaseline = 'middle'
  drawStyledText(ctx, spec.monthLabel, width - logo.x, logo.y + logo.side / 2, {
    font: textFont(30, 600), colour: gold,
  })

  ctx.save()
  castShadow(ctx, 'rgba(0,0,0,0.25)', 30, 8)
  roundedRectPath(ctx, card.x, card.y, card.w, card.h, 8 * scale)
  ctx.fillStyle = paperColours.paper
  ctx.fill()
  ctx.restore()

  ctx.save()
  ctx.translate(card.x, card.y)
  ctx.scale(scale, scale)
  await drawStampCardFace(ctx, spec)
  ctx.restore()

  if (layout.figures) writeFigures(ctx, layout.figures, spec.stats)
  paintShareBackground(output.ctx, width, height, spec.theme, boxes)
  output.ctx.drawImage(layer.canvas, 0, 0)
  return output.canvas
}

/** Writes the figures. If one is too long for its column, the whole row gets smaller. */
function writeFigures(
  ctx: Context, { x, y, w }: NonNullable<StampCardLayout['figures']>, stats: StampCardShareSpec['stats'],
) {
  const column = w / stats.length
  const captionFont = (size: number) => textFont(size, 600)
  const caption = captionFont(fittingSize(ctx, stats.map(({ label }) => label), column - 20, 30, captionFont))
  // Sans-serif, because the digits of the serif font vary in height.
  const figureFont = (size: number) => textFont(size, 500)
  const figure = figureFont(fittingSize(ctx, stats.map(({ value }) => value), column - 20, 62, figureFont))
  ctx.textAlign = 'center'
  ctx.textBaseline = 'alphabetic'
  stats.forEach(({ value, label }, index) => {
    const middle = x + column * (index + 0.5)
    drawStyledText(ctx, value, middle, y + 66, { font: figure, colour: creamText })
    drawStyledText(ctx, label, middle, y + 110, { font: caption, colour: creamText })
  })
}
