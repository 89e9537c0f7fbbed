import { titleCoverSvg } from '@/utils/covers/titleCover'
import { castShadow, rotateAbout, roundedRectPath, svgToImage, type Context } from '../engine/canvas'
import { loadCoverImage } from '../engine/covers'
import { displayFont, textFont } from '../engine/fonts'
import { wrapTextLines, drawStyledText } from '../engine/text'
import { creamText, type SharePalette } from '../engine/themes'

export interface CardCover {
  title: string
  author?: string | null
  url?: string | null
}

interface Place {
  x: number
  y: number
  width: number
  height: number
  /** In degrees. */
  angle: number
  /** Blur of the shadow. */
  blur: number
}

export async function drawTiltedCover(ctx: Context, cover: CardCover, place: Place, palette: SharePalette) {
  const { x, y, width, height, angle, blur } = place
  const picture = await loadPicture(cover)
  ctx.save()
  rotateAbout(ctx, x + width / 2, y + height / 2, angle)
  roundedRectPath(ctx, x, y, width, height, 0.04 * width)
  ctx.save()
  castShadow(ctx, 'rgba(0,0,0,0.5)', blur, 0.45 * blur)
  ctx.fillStyle = palette.middle
  ctx.fill()
  ctx.restore()
  ctx.clip()
  if (picture) ctx.drawImage(picture, x, y, width, height)
  else drawPlainCover(ctx, cover, place, palette)
  ctx.restore()
}

const loadPicture = async ({ title, author, url }: CardCover) =>
  (url && await loadCoverImage(url)) || await svgToImage(titleCoverSvg(title, author, 300)).catch(() => null)

/** Draws a simple cover if the generated one can't be loaded. */
function drawPlainCover(ctx: Context, { title, author }: CardCover, place: Place, palette: SharePalette) {
  const { x, y, width, height } = place
  const ground = ctx.createLinearGradient(0, y, 0, y + height)
  ground.addColorStop(0, palette.top)
  ground.addColorStop(1, palette.bottom)
  ctx.fillStyle = ground
  ctx.fillRect(x, y, width, height)

  const inset = 0.08 * width
  ctx.strokeStyle = palette.accent
  ctx.lineWidth = 0.015 * width
  ctx.strokeRect(x + inset, y + inset, width - 2 * inset, height - 2 * inset)

  const size = 0.15 * width
  const [middleX, middleY] = [x + width / 2, y + height / 2]
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.font = displayFont(size)
  const lines = wrapTextLines(ctx, title, 0.72 * width).slice(0, 4)
  lines.forEach((line, i) => {
    const lineY = middleY - 0.12 * height + (i - (lines.length - 1) / 2) * 1.05 * size
    drawStyledText(ctx, line, middleX, lineY, { font: displayFont(size), colour: creamText })
  })
  if (author) {
    drawStyledText(ctx, author, middleX, middleY + 0.32 * height, {
      font: textFont(0.07 * width, 600), colour: creamText,
    })
  }
}
