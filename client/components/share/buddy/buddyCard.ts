import { drawSparkle, paintShareBackground, shareSparkles } from '../engine/background'
import { createShareCanvas, hexToRgba, type Context } from '../engine/canvas'
import { displayFont, loadFonts, textFont } from '../engine/fonts'
import { shareFormats, type ShareFormat } from '../engine/formats'
import { drawLogo } from '../engine/logo'
import { writeFitting } from '../engine/text'
import { creamText, defaultSharePalette, type SharePalette } from '../engine/themes'
import { drawAvatarRow, type CardPerson } from './avatars'
import type { RichTextSegment } from './richText'

/** What both cards about reading with friends show. */
export interface BuddyCardModel {
  theme?: SharePalette
  format: ShareFormat
  /** Stands beside the logo. */
  label: string
  /** Stands above the title. */
  kicker: string
  line: RichTextSegment[]
  people: CardPerson[]
}

const leastWidth = 208

/** A plane of points that the content always fits on, and the pixels of one point. */
export function buddyCardLayout(format: ShareFormat, contentHeight: number, reserve: number) {
  const { width, height } = shareFormats[format]
  const scale = Math.min(width / leastWidth, height / (contentHeight + reserve))
  return { scale, width: width / scale, height: height / scale }
}

export interface BuddyCard {
  canvas: HTMLCanvasElement
  ctx: Context
  palette: SharePalette
  /** In points, as all that is drawn from here on. */
  width: number
  height: number
  /** Where the text begins. */
  top: number
}

interface Head {
  margin: number
  fontSize: number
  avatarSize: number
}

export async function startBuddyCard(
  { theme: palette = defaultSharePalette, format, label, people }: BuddyCardModel,
  { scale, width, height }: ReturnType<typeof buddyCardLayout>, head: Head,
): Promise<BuddyCard> {
  await loadFonts([displayFont(40), textFont(16, 500), textFont(16, 600), textFont(16, 700), textFont(16, 800)])
  const size = shareFormats[format]
  const { canvas, ctx } = createShareCanvas(size.width, size.height)
  paintShareBackground(ctx, size.width, size.height, palette)
  ctx.scale(scale, scale)
  drawBuddySparkles(ctx, width, height, palette)
  const top = await drawBuddyHeader(ctx, width, label, people, palette, head)
  return { canvas, ctx, palette, width, height, top }
}

/** A second handful of stars beside those of the background. */
function drawBuddySparkles(ctx: Context, width: number, height: number, { accent }: SharePalette) {
  for (const { x, y, size, alpha } of shareSparkles) {
    drawSparkle(ctx, x / 100 * width + size / 2, y / 100 * height + size / 2, size, hexToRgba(accent, alpha))
  }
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
  writeFitting(ctx, label, labelX, line, end - 4 - labelX, { font: textFont(fontSize, 600), colour: creamText })
  return margin + Math.max(logo, avatarSize)
}

export function drawDivider(ctx: Context, y: number, width: number, margin: number) {
  ctx.beginPath()
  ctx.moveTo(margin, y)
  ctx.lineTo(width - margin, y)
  ctx.strokeStyle = 'rgba(247,230,200,0.25)'
  ctx.lineWidth = 1
  ctx.stroke()
}
