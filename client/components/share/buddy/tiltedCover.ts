/*
 * Draws a book cover that is rotated about its centre, with rounded corners and a shadow. The
 * picture comes from the cover's URL, or else from a generated SVG; if neither is available, a
 * gradient with a border, title and author is drawn instead. Loading finishes before the context
 * is touched, so the changes between save and restore run without interruption and can't mix with
 * other drawing.
 */
import { titleCoverSvg } from '@/utils/covers/titleCover'
import { fillWithShadow, rotateAbout, roundedRectPath, svgToImage, type Context } from '../engine/canvas'
import { loadCoverImage } from '../engine/covers'
import { displayFont, textFont } from '../engine/fonts'
import { wrapTextLines, drawStyledText } from '../engine/text'
import { creamText, type SharePalette } from '../engine/themes'

export interface CardCover {
  title: string
  author?: string | null
  url?: string | null
}

interface CoverBox {
  x: number
  y: number
  width: number
  height: number
  degrees: number
  shadowBlur: number
}

export async function drawTiltedCover(ctx: Context, cover: CardCover, box: CoverBox, palette: SharePalette) {
  const { x, y, width, height, degrees, shadowBlur } = box
  const picture = await loadPicture(cover)
  ctx.save()
  // The rotation has to precede the path, because a transform affects only the points that are
  // added after it.
  rotateAbout(ctx, x + width / 2, y + height / 2, degrees)
  roundedRectPath(ctx, x, y, width, height, 0.04 * width)
  fillWithShadow(ctx, palette.middle, { colour: 'rgba(0,0,0,0.5)', blur: shadowBlur, offsetY: 0.45 * shadowBlur })
  // Clips the picture to the rounded corners. Clipping before the fill would cut off the shadow,
  // which lies outside the path.
  ctx.clip()
  if (picture) ctx.drawImage(picture, x, y, width, height)
  else drawPlainCover(ctx, cover, box, palette)
  // Also undoes the alignment and baseline that drawPlainCover sets.
  ctx.restore()
}

async function loadPicture({ title, author, url }: CardCover): Promise<HTMLImageElement | null> {
  // A missing URL and a null result both lead to the generated cover.
  const cover = url ? await loadCoverImage(url) : null
  return cover ?? svgToImage(titleCoverSvg(title, author, 300)).catch(() => null)
}

/** Draws a simple cover if the generated one can't be loaded. */
function drawPlainCover(ctx: Context, { title, author }: CardCover, box: CoverBox, palette: SharePalette) {
  const { x, y, width, height } = box
  const background = ctx.createLinearGradient(0, y, 0, y + height)
  background.addColorStop(0, palette.top)
  background.addColorStop(1, palette.bottom)
  ctx.fillStyle = background
  ctx.fillRect(x, y, width, height)

  // Border and fonts are relative to the width, so the design scales with the cover. At a width of
  // 50, the border is inset by 4 and 0.75 thick.
  const borderMargin = 0.08 * width
  ctx.strokeStyle = palette.accent
  ctx.lineWidth = 0.015 * width
  ctx.strokeRect(x + borderMargin, y + borderMargin, width - 2 * borderMargin, height - 2 * borderMargin)

  const [centreX, centreY] = [x + width / 2, y + height / 2]
  const authorStyle = { font: textFont(0.07 * width, 600), colour: creamText }
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  drawPlainTitle(ctx, title, centreX, centreY - 0.12 * height, width)
  if (author) drawStyledText(ctx, author, centreX, centreY + 0.32 * height, authorStyle)
}

function drawPlainTitle(ctx: Context, title: string, centreX: number, centreY: number, coverWidth: number) {
  const fontSize = 0.15 * coverWidth
  const lineHeight = 1.05 * fontSize
  const [maxWidth, maxLines] = [0.72 * coverWidth, 4]
  const font = displayFont(fontSize)
  ctx.font = font
  const lines = wrapTextLines(ctx, title, maxWidth).slice(0, maxLines)
  // Centres the lines around centreY: three lines are shifted by -1, 0 and 1 line heights, two
  // lines by -0.5 and 0.5.
  const middleIndex = (lines.length - 1) / 2
  lines.forEach((line, i) => {
    drawStyledText(ctx, line, centreX, centreY + (i - middleIndex) * lineHeight, { font, colour: creamText })
  })
}
