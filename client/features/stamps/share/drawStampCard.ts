/*
 * Composes the picture of a shared stamp card from two canvases of equal size. The logo, month,
 * card and statistics go onto a transparent foreground, while the areas they cover are collected
 * in one array. The background is then painted around those areas, and the foreground is laid on
 * top. Positions are in pixels of the picture, except inside the card face, which has its own
 * units.
 */
import { paintShareBackground, type ExclusionBox } from '@/components/share/engine/background'
import { castShadow, createShareCanvas, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, loadFonts, textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { drawLogoMark } from '@/components/share/engine/logo'
import { fittingFontSize, drawStyledText } from '@/components/share/engine/text'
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
  const { width, height } = layout
  const picture = createShareCanvas(width, height)
  const foreground = createShareCanvas(width, height)
  // The fonts must be ready before the foreground is drawn, because text is measured there to
  // choose font sizes. Text measured in a substitute font would get the wrong size.
  await loadFonts([displayFont(30), textFont(12, 600), textFont(12, 700), textFont(12, 800)])
  const areasWithoutStars = await drawForeground(foreground.ctx, layout, spec)
  paintShareBackground(picture.ctx, width, height, spec.theme, areasWithoutStars)
  picture.ctx.drawImage(foreground.canvas, 0, 0)
  return picture.canvas
}

/** Draws all but the background. Returns the areas that it covers. */
async function drawForeground(ctx: Context, layout: StampCardLayout, spec: StampCardShareSpec) {
  const { logo, card, scale } = layout
  const coveredAreas: ExclusionBox[] = [{ x: logo.x, y: logo.y, w: logo.side, h: logo.side }, card]
  // This comes before the first text, and the same array is returned at the end, so that the boxes
  // of the texts join those of the logo and the card.
  recordTextBoxes(ctx, coveredAreas)
  await drawLogoAndMonth(ctx, layout, spec.monthLabel)
  drawCardShadow(ctx, layout)

  ctx.save()
  // From here to the restore, one unit is `scale` pixels and the origin is the card's corner.
  // Without the restore, the statistics would be shifted and enlarged too.
  ctx.translate(card.x, card.y)
  ctx.scale(scale, scale)
  await drawStampCardFace(ctx, spec)
  ctx.restore()

  if (layout.stats) drawStats(ctx, layout.stats, spec.stats)
  return coveredAreas
}

async function drawLogoAndMonth(ctx: Context, { width, logo }: StampCardLayout, monthLabel: string) {
  await drawLogoMark(ctx, logo.x, logo.y, logo.side, gold)
  ctx.textAlign = 'right'
  ctx.textBaseline = 'middle'
  // The label ends as far from the right edge as the logo starts from the left: 1080 - 72 = 1008.
  const labelRight = width - logo.x
  drawStyledText(ctx, monthLabel, labelRight, logo.y + logo.side / 2, { font: textFont(30, 600), colour: gold })
}

/**
 * The shadow needs its own shape below the card, because the paper is painted inside a clip that
 * would cut the shadow off. The radius of 8 card units matches the corners of the paper, so this
 * shape does not show around it.
 */
function drawCardShadow(ctx: Context, { card, scale }: StampCardLayout) {
  ctx.save()
  castShadow(ctx, 'rgba(0,0,0,0.25)', 30, 8)
  roundedRectPath(ctx, card.x, card.y, card.w, card.h, 8 * scale)
  ctx.fillStyle = paperColours.paper
  ctx.fill()
  ctx.restore()
}

/** Draws the statistics below the card. If one is too long for its column, the whole row gets smaller. */
function drawStats(ctx: Context, area: NonNullable<StampCardLayout['stats']>, stats: StampCardShareSpec['stats']) {
  // Three statistics in an area 936 wide get columns of 312, and texts of at most 292. The column
  // centres are then 156, 468 and 780 from the left of the area.
  const columnWidth = area.w / stats.length
  const maxTextWidth = columnWidth - 20
  const labels = stats.map(({ label }) => label)
  const labelFont = (size: number) => textFont(size, 600)
  const labelSize = fittingFontSize(ctx, labels, maxTextWidth, 30, labelFont)
  // Sans-serif, because the digits of the serif font vary in height.
  const valueFont = (size: number) => textFont(size, 500)
  const values = stats.map(({ value }) => value)
  // Values and labels are fitted separately, so a long label does not shrink the numbers.
  const valueSize = fittingFontSize(ctx, values, maxTextWidth, 62, valueFont)
  ctx.textAlign = 'center'
  ctx.textBaseline = 'alphabetic'
  const [valueBaseline, labelBaseline] = [area.y + 66, area.y + 110]
  stats.forEach(({ value, label }, index) => {
    const columnCentre = area.x + columnWidth * (index + 0.5)
    drawStyledText(ctx, value, columnCentre, valueBaseline, { font: valueFont(valueSize), colour: creamText })
    drawStyledText(ctx, label, columnCentre, labelBaseline, { font: labelFont(labelSize), colour: creamText })
  })
}
