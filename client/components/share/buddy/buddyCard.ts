import { paintShareBackground, paintSparkles, type ExclusionBox } from '../engine/background'
import { createShareCanvas, type Context } from '../engine/canvas'
import { displayFont, loadFonts, textFont } from '../engine/fonts'
import { shareFormats, type ShareFormat } from '../engine/formats'
import { drawLogo } from '../engine/logo'
import { fittingSize, shortenNames, drawEllipsizedText, drawStyledText } from '../engine/text'
import { textRecordingContext } from '../engine/textRecording'
import { creamText, defaultSharePalette, type SharePalette } from '../engine/themes'
import { drawAvatarRow, type CardPerson } from './avatars'
import type { RichTextSegment } from './richText'

/** Common data of the cards about reading with friends. */
export interface BuddyCardModel {
  theme?: SharePalette
  format: ShareFormat
  /** Text beside the logo. */
  label: string
  /** Text above the title. */
  kicker: string
  line: RichTextSegment[]
  people: CardPerson[]
}

const leastWidth = 208
const leastLabelSize = 8

/** Calculates the size of a card in points, so that the content fits, and the pixels per point. */
export function buddyCardLayout(format: ShareFormat, contentHeight: number, reserve: number) {
  const { width, height } = shareFormats[format]
  const scale = Math.min(width / leastWidth, height / (contentHeight + reserve))
  return { scale, width: width / scale, height: height / scale }
}

export interface BuddyCard {
  ctx: Context
  palette: SharePalette
  /** In points, like all further dimensions. */
  width: number
  height: number
  /** Top of the text. */
  top: number
}

interface Head {
  margin: number
  fontSize: number
  avatarSize: number
}

/** Draws the content of a card first, so that the stars behind it can avoid the text. */
export async function renderBuddyCard(
  { theme: palette = defaultSharePalette, format, label, people }: BuddyCardModel,
  { scale, width, height }: ReturnType<typeof buddyCardLayout>, head: Head, draw: (card: BuddyCard) => Promise<void>,
): Promise<HTMLCanvasElement> {
  await loadFonts([displayFont(40), textFont(16, 500), textFont(16, 600), textFont(16, 700), textFont(16, 800)])
  const { width: w, height: h } = shareFormats[format]
  const output = createShareCanvas(w, h)
  const layer = createShareCanvas(w, h)
  const boxes: ExclusionBox[] = []
  const ctx = textRecordingContext(layer.ctx, boxes)
  ctx.scale(scale, scale)
  const top = await drawBuddyHeader(ctx, width, label, people, palette, head)
  await draw({ ctx, palette, width, height, top })

  paintShareBackground(output.ctx, w, h, palette, boxes)
  // Add a second star of another size beside each one.
  paintSparkles(output.ctx, w, h, palette.accent, boxes, { scale, shift: 0.5 })
  output.ctx.drawImage(layer.canvas, 0, 0)
  return output.canvas
}

async function drawBuddyHeader(
  ctx: Context, width: number, label: string, people: readonly CardPerson[], { middle }: SharePalette,
  { margin, fontSize, avatarSize }: Head,
): Promise<number> {
  const logo = 1.6 * fontSize
  const line = margin + logo / 2
  await drawLogo(ctx, margin, margin, logo).catch(() => undefined)
  const end = drawAvatarRow(ctx, people, width - margin, line, avatarSize, middle)
  const labelX = margin + logo + 6
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  const room = end - 4 - labelX
  // Reduce the font size of long labels before shortening them.
  const size = Math.max(leastLabelSize, fittingSize(ctx, [label], room, fontSize, to => textFont(to, 600)))
  drawEllipsizedText(ctx, label, labelX, line, room, { font: textFont(size, 600), colour: creamText })
  return margin + Math.max(logo, avatarSize)
}

/** Draws the names above the title, and shortens them if necessary. */
export function drawKicker(
  { ctx, width, palette: { accent } }: BuddyCard, { kicker, people }: BuddyCardModel, y: number,
  { margin, size }: { margin: number, size: number },
) {
  const font = textFont(size, 600)
  ctx.font = font
  const text = shortenNames(ctx, kicker, people.map(({ name }) => name), width - 2 * margin)
  drawStyledText(ctx, text, margin, y, { font, colour: accent })
}

export function drawDivider(ctx: Context, y: number, width: number, margin: number) {
  ctx.beginPath()
  ctx.moveTo(margin, y)
  ctx.lineTo(width - margin, y)
  ctx.strokeStyle = 'rgba(247,230,200,0.25)'
  ctx.lineWidth = 1
  ctx.stroke()
}
