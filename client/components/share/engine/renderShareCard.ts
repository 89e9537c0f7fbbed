/*
 * Draws a share card in two layers of equal size. The logo, the label and the caller's drawing go
 * to a content canvas, and the theme background is painted on a second canvas, onto which the
 * content is then copied. Texts drawn on the content and areas passed to `keepFree` collect in one
 * shared list of boxes, which the background receives once the content is complete. Positions are
 * planned in design units and converted to pixels with `u`.
 */
import { paintThemeBackground, type ExclusionBox } from './background'
import { createShareCanvas, type Context } from './canvas'
import { displayFont, loadShareFonts, textFont } from './fonts'
import { shareFormats, designWidth, type ShareFormat } from './formats'
import { cardWordmark, drawCardLogo } from './logo'
import { drawStyledText } from './text'
import { boxInPixels, textRecordingContext } from './textRecording'
import { shareThemes, type ShareThemeColors, type ShareThemeId } from './themes'

export interface CardDrawContext {
  ctx: Context
  /** In pixels. */
  w: number
  h: number
  /** Converts design units to pixels. */
  u: (units: number) => number
  /** In design units. */
  height: number
  palette: ShareThemeColors
  theme: ShareThemeId
  format: ShareFormat
  /** Keeps an area free of stars. This happens automatically for texts. */
  keepFree: (x: number, y: number, w: number, h: number) => void
}

export interface ShareCardSpec {
  format: ShareFormat
  /** 1 for the final image, less for a preview. */
  scale?: number
  theme?: ShareThemeId
  logo?: 'top' | 'bottom'
  /** Text at the top right, shown only if the logo is at the top, too. */
  label?: string
  draw: (card: CardDrawContext) => void | Promise<void>
}

/** Draws the content of a card first, so that the decoration of the background can avoid the text. */
export async function renderShareCard(
  { format, scale = 1, theme = 'basis', logo = 'top', label, draw }: ShareCardSpec,
): Promise<HTMLCanvasElement> {
  const pixelWidth = Math.round(shareFormats[format].width * scale)
  const pixelHeight = Math.round(shareFormats[format].height * scale)
  const card = createShareCanvas(pixelWidth, pixelHeight)
  const content = createShareCanvas(pixelWidth, pixelHeight)
  // Must finish before the logo, since `drawBottomLogo` measures the wordmark to centre it.
  await loadShareFonts()

  const starFreeBoxes: ExclusionBox[] = []
  // This replaces `fillText` and `measureText` on the content context itself, so only texts drawn
  // after this line are recorded.
  const ctx = textRecordingContext(content.ctx, starFreeBoxes)
  const palette = shareThemes[theme]
  // At full scale this is 1080 / 360 = 3, so a story is 1920 / 3 = 640 units high and a square
  // 360. A preview has fewer pixels per unit but nearly the same height in units, so its layout
  // matches.
  const pixelsPerUnit = pixelWidth / designWidth
  const toPixels = (units: number) => units * pixelsPerUnit
  const drawContext: CardDrawContext = {
    ctx, format, theme, palette, w: pixelWidth, h: pixelHeight, u: toPixels, height: pixelHeight / pixelsPerUnit,
    keepFree: (...box) => { starFreeBoxes.push(boxInPixels(ctx, ...box)) },
  }
  await (logo === 'top' ? drawTopLogo(drawContext, label) : drawBottomLogo(drawContext))

  // The logo functions leave their own alignment and baseline behind, so both are reset before the
  // caller draws.
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  await draw(drawContext)

  // The list of boxes is complete only now, after `draw` has been awaited.
  paintThemeBackground(card.ctx, pixelWidth, pixelHeight, palette, starFreeBoxes)
  card.ctx.drawImage(content.canvas, 0, 0)
  return card.canvas
}

async function drawTopLogo({ ctx, w: width, u: toPixels, palette, keepFree }: CardDrawContext, label?: string) {
  const margin = toPixels(16)
  const logoSize = toPixels(26)
  await drawCardLogo(ctx, margin, margin, logoSize, palette.accent)
  if (label) {
    const labelStyle = { font: textFont(toPixels(11), 600), colour: palette.accent }
    ctx.textAlign = 'right'
    ctx.textBaseline = 'middle'
    drawStyledText(ctx, label, width - margin, margin + logoSize / 2, labelStyle)
  }
  // The logo is an image, which the recording of texts doesn't notice, so its area is added by
  // hand.
  keepFree(margin, margin, logoSize, logoSize)
}

async function drawBottomLogo({ ctx, w: width, h: height, u: toPixels, palette, keepFree }: CardDrawContext) {
  const logoSize = toPixels(32)
  // Has to be the font that `drawCardLogo` uses for the wordmark, or the logo and its text would
  // be off centre.
  ctx.font = displayFont(cardWordmark.size(logoSize))
  const widthWithWordmark = cardWordmark.offset * logoSize + ctx.measureText(cardWordmark.text).width
  const x = (width - widthWithWordmark) / 2
  const y = height - toPixels(24) - logoSize
  await drawCardLogo(ctx, x, y, logoSize, palette.light)
  keepFree(x, y, logoSize, logoSize)
}
