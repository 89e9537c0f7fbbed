import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { centre, contentTop, ruleWidth } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeColors, ShareThemeId } from '@/components/share/engine/themes'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { contentLeft, contentWidth } from '../pictures/layout'
import type { DayRecapCard } from './dayRecapCard'

export const drawDayRecap = (
  card: DayRecapCard, format: ShareFormat, theme: ShareThemeId, scale: number, label: string,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label, draw: context => drawContent(context, card) })

/** Sizes of the stamp and the main figure, and the maximum number of books, for each layout. */
const shapes = {
  tall: { disc: 150, headline: 84, mostBooks: 3 },
  middle: { disc: 96, headline: 64, mostBooks: 1 },
  short: { disc: 78, headline: 54, mostBooks: 0 },
}
const figuresHeight = 50
const bookHeight = 58
const bottomMargin = 20
const [minGap, maxGap] = [4, 30]

/** Returns the sizes for an image, with equal gaps between its blocks. */
export function recapLayout(height: number, bookCount: number) {
  const { disc, headline, mostBooks } = shapes[cardShape(height)]
  const shownBooks = Math.min(bookCount, mostBooks)
  const goalHeight = 22
  const blockHeights = [disc + 12, headline + 42, figuresHeight, goalHeight]
  if (shownBooks) blockHeights.push(bookHeight * shownBooks + 14)

  const freeHeight = height - contentTop - bottomMargin - blockHeights.reduce((sum, blockHeight) => sum + blockHeight)
  const equalGap = freeHeight / (blockHeights.length + 1)
  return { disc, headline, shownBooks, gap: Math.max(minGap, Math.min(maxGap, equalGap)) }
}

async function drawContent({ ctx, u, height, palette }: CardDrawContext, card: DayRecapCard) {
  ctx.scale(u(1), u(1))
  const { accent, light } = palette
  const { disc, headline, shownBooks, gap } = recapLayout(height, card.books.length)

  let y = contentTop + gap
  await drawStamp(ctx, card, y, disc, accent)
  y += disc + 12 + gap

  ctx.textAlign = 'center'
  drawStyledText(ctx, card.kicker, centre, y + 14, { font: textFont(15, 600), colour: accent })
  y += 20
  drawStyledText(ctx, card.headline.value, centre, y + 0.78 * headline, { font: displayFont(headline), colour: light })
  drawStyledText(ctx, card.headline.name, centre, y + headline + 14, { font: textFont(17), colour: light, alpha: 0.85 })
  y += headline + 22 + gap

  drawFigures(ctx, card.figures.slice(0, 2), y, palette)
  y += figuresHeight + gap
  drawEllipsizedText(ctx, card.goal, centre, y + 16, contentWidth, {
    font: textFont(15.5, 600), colour: light, alpha: 0.9,
  })
  ctx.textAlign = 'left'
  if (shownBooks) await drawBooks(ctx, card.books.slice(0, shownBooks), y + 22 + gap, palette)
}

async function drawStamp(ctx: Context, { kind, stamped }: DayRecapCard, top: number, disc: number, accent: string) {
  const middle = top + 6 + disc / 2
  fillDisc(ctx, centre, middle, disc / 2 + 6, hexToRgba(accent, 0.25))
  fillDisc(ctx, centre, middle, disc / 2, badgeDiscColor)

  const side = 0.82 * disc
  const stamp = await svgToImage(stampSvg(kind, { size: 2 * Math.round(side * ctx.getTransform().a) }))
  ctx.save()
  rotateAbout(ctx, centre, middle, -8)
  ctx.globalAlpha = stamped ? 0.92 : 0.2
  ctx.drawImage(stamp, centre - side / 2, middle - side / 2, side, side)
  ctx.restore()
}

function drawFigures(
  ctx: Context, figures: DayRecapCard['figures'], top: number, { accent, light }: ShareThemeColors,
) {
  const columns = figures.length === 1 ? [centre] : [centre - 75, centre + 75]
  figures.forEach(({ value, name }, index) => {
    const x = columns[index] ?? centre
    drawStyledText(ctx, value, x, top + 26, { font: displayFont(32), colour: light })
    drawEllipsizedText(ctx, name, x, top + 46, 138, { font: textFont(13.5), colour: accent })
  })
  if (figures.length < 2) return
  const dividerWidth = ruleWidth(ctx)
  ctx.fillStyle = hexToRgba(accent, 0.35)
  ctx.fillRect(centre - dividerWidth / 2, top + 4, dividerWidth, 42)
}

async function drawBooks(
  ctx: Context, books: DayRecapCard['books'], top: number, { accent, light }: ShareThemeColors,
) {
  ctx.fillStyle = hexToRgba(accent, 0.35)
  ctx.fillRect(contentLeft, top, contentWidth, ruleWidth(ctx))
  for (const [row, book] of books.entries()) {
    const y = top + 14 + row * bookHeight
    await drawBookCover(ctx, book, contentLeft, y, 32, { shadow: true })
    drawEllipsizedText(ctx, book.title, 68, y + 22, 264, { font: displayFont(23), colour: light })
    drawEllipsizedText(ctx, book.line, 68, y + 41, 264, { font: textFont(13.5), colour: accent })
  }
}
