import { paintShareBackground, paintSparkles, type ExclusionBox } from '../engine/background'
import { createShareCanvas, drawHorizontalLine, type Context } from '../engine/canvas'
import { displayFont, loadFonts, textFont } from '../engine/fonts'
import { shareFormats, type ShareFormat } from '../engine/formats'
import { drawLogo } from '../engine/logo'
import { fittingFontSize, shortenNames, drawEllipsizedText, drawStyledText } from '../engine/text'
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

const cardFonts = [displayFont(40), textFont(16, 500), textFont(16, 600), textFont(16, 700), textFont(16, 800)]
const minWidth = 208
const minLabelSize = 8
const labelGap = { left: 6, right: 4 }

/** Calculates the size of a card in points, so that the content fits, and the pixels per point. */
export function buddyCardLayout(format: ShareFormat, contentHeight: number, reserve: number) {
  const { width, height } = shareFormats[format]
  const scale = Math.min(width / minWidth, height / (contentHeight + reserve))
  return { scale, width: width / scale, height: height / scale }
}

export interface BuddyCard {
  ctx: Context
  palette: SharePalette
  /** Width in points, like all other sizes of the card. */
  width: number
  height: number
  margin: number
  /** Width between the margins. */
  contentWidth: number
  /** Top of the area below the header. */
  top: number
}

type HeaderSizes = Record<'margin' | 'fontSize' | 'avatarSize', number>

/** Draws the content of a card first, so that the stars behind it can avoid the text. */
export async function renderBuddyCard(
  model: BuddyCardModel, { scale, width, height }: ReturnType<typeof buddyCardLayout>, headerSizes: HeaderSizes,
  drawContent: (card: BuddyCard) => Promise<void>,
): Promise<HTMLCanvasElement> {
  const { theme: palette = defaultSharePalette } = model
  const { margin } = headerSizes
  await loadFonts(cardFonts)
  const { width: pixelWidth, height: pixelHeight } = shareFormats[model.format]
  const card = createShareCanvas(pixelWidth, pixelHeight)
  const content = createShareCanvas(pixelWidth, pixelHeight)
  const textBoxes: ExclusionBox[] = []
  const ctx = textRecordingContext(content.ctx, textBoxes)
  ctx.scale(scale, scale)
  const top = await drawBuddyHeader(ctx, width, model, palette, headerSizes)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  await drawContent({ ctx, palette, width, height, margin, contentWidth: width - 2 * margin, top })

  paintShareBackground(card.ctx, pixelWidth, pixelHeight, palette, textBoxes)
  // Add a second sparkle of another size beside each sparkle of the background.
  paintSparkles(card.ctx, pixelWidth, pixelHeight, palette.accent, textBoxes, { scale, anchor: 'topLeft' })
  card.ctx.drawImage(content.canvas, 0, 0)
  return card.canvas
}

/** Draws the logo, the label and the avatars in one row. Returns the top of the area below them. */
async function drawBuddyHeader(
  ctx: Context, width: number, { label, people }: BuddyCardModel, palette: SharePalette,
  { margin, fontSize, avatarSize }: HeaderSizes,
): Promise<number> {
  const logoSize = 1.6 * fontSize
  const middle = margin + logoSize / 2
  await drawLogo(ctx, margin, margin, logoSize).catch(() => undefined)
  const avatarsLeft = drawAvatarRow(ctx, people, width - margin, middle, avatarSize, palette.middle)

  const labelLeft = margin + logoSize + labelGap.left
  const labelWidth = avatarsLeft - labelGap.right - labelLeft
  const labelFont = (size: number) => textFont(size, 600)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  // Reduce the font size of long labels before shortening them.
  const labelSize = Math.max(minLabelSize, fittingFontSize(ctx, [label], labelWidth, fontSize, labelFont))
  drawEllipsizedText(ctx, label, labelLeft, middle, labelWidth, { font: labelFont(labelSize), colour: creamText })
  return margin + Math.max(logoSize, avatarSize)
}

/** Draws the names above the title, and shortens them if necessary. */
export function drawKicker(card: BuddyCard, { kicker, people }: BuddyCardModel, y: number, fontSize: number) {
  const { ctx, palette, margin, contentWidth } = card
  const font = textFont(fontSize, 600)
  ctx.font = font
  const text = shortenNames(ctx, kicker, people.map(({ name }) => name), contentWidth)
  drawStyledText(ctx, text, margin, y, { font, colour: palette.accent })
}

export const drawDivider = ({ ctx, width, margin }: BuddyCard, y: number) =>
  drawHorizontalLine(ctx, margin, width - margin, y, 'rgba(247,230,200,0.25)', 1)
