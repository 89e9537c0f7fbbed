import { paintThemeBackground, type ExclusionBox } from './background'
import { createShareCanvas, type Context } from './canvas'
import { displayFont, loadShareFonts, textFont } from './fonts'
import { shareFormats, designWidth, type ShareFormat } from './formats'
import { cardWordmark, drawCardLogo } from './logo'
import { drawStyledText } from './text'
import { boxOnSurface, textRecordingContext } from './textRecording'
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
  /** Keeps an area free of stars. Texts do this themselves. */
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
  const w = Math.round(shareFormats[format].width * scale)
  const h = Math.round(shareFormats[format].height * scale)
  const unit = w / designWidth
  const palette = shareThemes[theme]
  const output = createShareCanvas(w, h)
  const layer = createShareCanvas(w, h)
  await loadShareFonts()

  const boxes: ExclusionBox[] = []
  const ctx = textRecordingContext(layer.ctx, boxes)
  const card: CardDrawContext = {
    ctx, w, h, u: units => units * unit, height: h / unit, palette, theme, format,
    keepFree: (...box) => { boxes.push(boxOnSurface(ctx, ...box)) },
  }
  boxes.push(await (logo === 'top' ? drawTopLogo(card, label) : drawBottomLogo(card)))

  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  await draw(card)

  paintThemeBackground(output.ctx, w, h, palette, boxes)
  output.ctx.drawImage(layer.canvas, 0, 0)
  return output.canvas
}

async function drawTopLogo({ ctx, w, u, palette }: CardDrawContext, label?: string): Promise<ExclusionBox> {
  const [margin, side] = [u(16), u(26)]
  await drawCardLogo(ctx, margin, margin, side, palette.accent)
  if (label) {
    ctx.textAlign = 'right'
    ctx.textBaseline = 'middle'
    drawStyledText(ctx, label, w - margin, u(29), { font: textFont(u(11), 600), colour: palette.accent })
  }
  return { x: margin, y: margin, w: side, h: side }
}

async function drawBottomLogo({ ctx, w, h, u, palette }: CardDrawContext): Promise<ExclusionBox> {
  const side = u(32)
  ctx.font = displayFont(cardWordmark.size(side))
  const group = cardWordmark.offset * side + ctx.measureText(cardWordmark.text).width
  const [x, y] = [(w - group) / 2, h - u(24) - side]
  await drawCardLogo(ctx, x, y, side, palette.light)
  return { x, y, w: side, h: side }
}
