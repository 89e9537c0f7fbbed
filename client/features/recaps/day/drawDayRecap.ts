/*
 * Draws the recap of one day as a share image: a stamp, the headline, up to two figures, the goal
 * and, if there is room, some books. `recapLayout` derives the sizes, the number of books and one
 * common gap from the height of the image. `drawContent` adds these up to find the top of each
 * block, and passes it to the function that draws the block. Positions are in design units, so the
 * context must be scaled before anything is drawn. The text alignment of the context is shared:
 * centred from the headline to the goal, then left for the books.
 */
import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { centreX, contentTop, ruleWidth } from '@/components/share/cards/layout'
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

/** Diameter of the stamp, font size of the main figure, and the maximum number of books, for each layout. */
const shapes = {
  tall: { stampSize: 150, figureSize: 84, maxBooks: 3 },
  middle: { stampSize: 96, figureSize: 64, maxBooks: 1 },
  short: { stampSize: 78, figureSize: 54, maxBooks: 0 },
}

/** Heights of the blocks, or what is added to the size of the stamp, the main figure or the books. */
const stampPadding = 12
const headlineTextHeight = 42
const figuresHeight = 50
const goalHeight = 22
const booksPadding = 14
const bookHeight = 58

const bottomMargin = 20
const [minGap, maxGap] = [4, 30]

/** Returns the sizes for an image, with equal gaps between its blocks. */
export function recapLayout(height: number, bookCount: number) {
  // The height alone selects the layout. The stamp and the main figure shrink with it, and
  // `maxBooks` can reduce the books to none.
  const { stampSize, figureSize, maxBooks } = shapes[cardShape(height)]
  const shownBooks = Math.min(bookCount, maxBooks)
  const blockHeights = [stampSize + stampPadding, figureSize + headlineTextHeight, figuresHeight, goalHeight]
  // Without books, neither their height nor an extra gap is counted. Three books add 58 * 3 + 14 =
  // 188.
  if (shownBooks) blockHeights.push(bookHeight * shownBooks + booksPadding)

  const freeHeight = height - contentTop - bottomMargin - blockHeights.reduce((sum, blockHeight) => sum + blockHeight)
  // There is one gap more than there are blocks, because space is also left above the first and
  // below the last. A tall image without books has blocks of 162 + 126 + 50 + 22 = 360 and shares
  // the rest among 5 gaps.
  const equalGap = freeHeight / (blockHeights.length + 1)
  // The upper limit keeps the blocks together in a tall image. If the blocks need more than the
  // free height, `equalGap` is negative and the lower limit still keeps them 4 apart.
  return { stampSize, figureSize, shownBooks, gap: Math.max(minGap, Math.min(maxGap, equalGap)) }
}

async function drawContent({ ctx, u: toPixels, height, palette }: CardDrawContext, card: DayRecapCard) {
  // From here on one unit of the context is one design unit. `drawStamp` also reads this scale
  // back to choose the resolution of its image.
  ctx.scale(toPixels(1), toPixels(1))
  const { stampSize, figureSize, shownBooks, gap } = recapLayout(height, card.books.length)
  const stampTop = contentTop + gap
  // Each top repeats the block heights used in `recapLayout`, so a changed block height must be
  // changed in both places.
  const headlineTop = stampTop + stampSize + stampPadding + gap
  const figuresTop = headlineTop + figureSize + headlineTextHeight + gap
  const goalTop = figuresTop + figuresHeight + gap
  const booksTop = goalTop + goalHeight + gap

  await drawStamp(ctx, card, stampTop, stampSize, palette.accent)
  ctx.textAlign = 'center'
  drawHeadline(ctx, card, headlineTop, figureSize, palette)
  drawFigures(ctx, card.figures.slice(0, 2), figuresTop, palette)
  const goalStyle = { font: textFont(15.5, 600), colour: palette.light, alpha: 0.9 }
  drawEllipsizedText(ctx, card.goal, centreX, goalTop + 16, contentWidth, goalStyle)
  // `drawBooks` passes left edges as text positions, so centred text would be shifted to the left
  // there.
  ctx.textAlign = 'left'
  if (shownBooks) await drawBooks(ctx, card.books.slice(0, shownBooks), booksTop, palette)
}

async function drawStamp(ctx: Context, { kind, stamped }: DayRecapCard, top: number, size: number, accent: string) {
  const borderWidth = 6
  const radius = size / 2
  // The ring around the disc adds 6 on both sides, which is the 12 of `stampPadding`: a stamp of
  // 150 covers 162 from `top`.
  const middle = top + borderWidth + radius
  fillDisc(ctx, centreX, middle, radius + borderWidth, hexToRgba(accent, 0.25))
  fillDisc(ctx, centreX, middle, radius, badgeDiscColor)

  const imageSize = 0.82 * size
  // The SVG is rendered at twice its size in pixels, so that it stays sharp when rotated. For a
  // stamp of 150, `imageSize` is 123, and a scale of 2 gives 492 pixels. The scale must be read
  // before the rotation, which changes this element of the matrix.
  const sharpImageSize = 2 * Math.round(imageSize * ctx.getTransform().a)
  const stampImage = await svgToImage(stampSvg(kind, { size: sharpImageSize }))
  ctx.save()
  rotateAbout(ctx, centreX, middle, -8)
  // A day without a stamp shows only a faint image. The rotation and the opacity end at `restore`,
  // so they don't affect the headline.
  ctx.globalAlpha = stamped ? 0.92 : 0.2
  ctx.drawImage(stampImage, centreX - imageSize / 2, middle - imageSize / 2, imageSize, imageSize)
  ctx.restore()
}

function drawHeadline(
  ctx: Context, { kicker, headline }: DayRecapCard, top: number, figureSize: number,
  { accent, light }: ShareThemeColors,
) {
  const figureTop = top + 20
  const figureBaseline = figureTop + 0.78 * figureSize
  // With a figure size of 84 the name has its baseline at 20 + 84 + 14 = 118, which leaves 8 of
  // the block's 126 for descenders.
  const nameBaseline = figureTop + figureSize + 14
  drawStyledText(ctx, kicker, centreX, top + 14, { font: textFont(15, 600), colour: accent })
  drawStyledText(ctx, headline.value, centreX, figureBaseline, { font: displayFont(figureSize), colour: light })
  drawStyledText(ctx, headline.name, centreX, nameBaseline, { font: textFont(17), colour: light, alpha: 0.85 })
}

function drawFigures(ctx: Context, figures: DayRecapCard['figures'], top: number, { accent, light }: ShareThemeColors) {
  // Two columns are 150 apart and names are at most 138 wide, so neighbouring names stay at least
  // 12 apart.
  const columnCentres = figures.length === 1 ? [centreX] : [centreX - 75, centreX + 75]
  const maxNameWidth = 138
  figures.forEach(({ value, name }, index) => {
    const x = columnCentres[index] ?? centreX
    drawStyledText(ctx, value, x, top + 26, { font: displayFont(32), colour: light })
    drawEllipsizedText(ctx, name, x, top + 46, maxNameWidth, { font: textFont(13.5), colour: accent })
  })
  // The divider belongs between two figures, so a single one has none.
  if (figures.length < 2) return
  const dividerWidth = ruleWidth(ctx)
  ctx.fillStyle = hexToRgba(accent, 0.35)
  ctx.fillRect(centreX - dividerWidth / 2, top + 4, dividerWidth, 42)
}

async function drawBooks(ctx: Context, books: DayRecapCard['books'], top: number, { accent, light }: ShareThemeColors) {
  ctx.fillStyle = hexToRgba(accent, 0.35)
  ctx.fillRect(contentLeft, top, contentWidth, ruleWidth(ctx))
  const coverWidth = 32
  const textLeft = contentLeft + coverWidth + 12
  const maxTextWidth = 264
  for (const [row, book] of books.entries()) {
    // Rows follow each other at a fixed distance below the line: the covers begin at `top` + 14, +
    // 72 and + 130.
    const coverTop = top + booksPadding + row * bookHeight
    await drawBookCover(ctx, book, contentLeft, coverTop, coverWidth, { shadow: true })
    drawEllipsizedText(ctx, book.title, textLeft, coverTop + 22, maxTextWidth, { font: displayFont(23), colour: light })
    drawEllipsizedText(ctx, book.line, textLeft, coverTop + 41, maxTextWidth, { font: textFont(13.5), colour: accent })
  }
}
