/*
 * Draws a title and up to five ranked books as a share image. The story format uses the rows of
 * `drawRanking`, while the other formats have less height and show the favourite beside its title,
 * with the rest in a grid of two columns. Measures for the grid come from `sizes`, by format.
 * Every drawing function expects a context scaled to design units, and sets the text alignment
 * itself.
 */
import { centreX } from '@/components/share/cards/layout'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fitTextLines, wrapTextLines, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { maxTextWidth } from './layout'
import { drawRanking, type DrawnBook } from './ranking'

export interface Top5CardModel {
  title: string
  /** Books in order, the favourite first. */
  books: readonly DrawnBook[]
}

export const drawTop5Card = (
  model: Top5CardModel, format: ShareFormat, theme: ShareThemeId, scale: number,
): Promise<HTMLCanvasElement> => renderShareCard({
  format, theme, scale, logo: 'bottom',
  draw: async card => {
    const pixelsPerUnit = card.u(1)
    card.ctx.scale(pixelsPerUnit, pixelsPerUnit)
    // Stories must be handled first, because `sizes` has no entry for them.
    if (format === 'story') await drawWithRows(card, model)
    else await drawWithGrid(card, model, sizes[format])
  },
})

function drawWithRows(card: CardDrawContext, { title, books }: Top5CardModel) {
  const { ctx, palette } = card
  ctx.textAlign = 'center'
  drawEllipsizedText(ctx, title, centreX, 58, maxTextWidth, { font: displayFont(36), colour: palette.accent })
  return drawRanking(card, books, {
    coverTop: 76, titleBaseline: 290,
    rows: { top: 308, height: 62, coverWidth: 36, placeCentre: 36, placeOffset: 37, titleOffset: 32 },
  })
}

const sizes = {
  post: {
    title: { fontSize: 34, baseline: 54 },
    favourite: { top: 78, coverWidth: 92, fontSize: 28, lineHeight: 30 },
    grid: { gapAbove: 22, rowHeight: 58, coverWidth: 32, placeFontSize: 28 },
  },
  square: {
    title: { fontSize: 30, baseline: 46 },
    favourite: { top: 64, coverWidth: 64, fontSize: 24, lineHeight: 26 },
    grid: { gapAbove: 14, rowHeight: 48, coverWidth: 26, placeFontSize: 24 },
  },
}
type Sizes = typeof sizes.post

/** Draws the favourite at the top, and the other books in two columns below. */
async function drawWithGrid(card: CardDrawContext, { title, books }: Top5CardModel, sizes: Sizes) {
  const { ctx, palette: { accent } } = card
  const [favourite] = books
  ctx.textAlign = 'center'
  const titleStyle = { font: displayFont(sizes.title.fontSize), colour: accent }
  drawEllipsizedText(ctx, title, centreX, sizes.title.baseline, maxTextWidth, titleStyle)
  if (!favourite) return
  await drawFavourite(card, favourite, sizes.favourite)

  // Covers are taken to be 1.5 times as high as wide. For a post the favourite is 138 high, so the
  // grid begins at 78 + 138 + 22 = 238.
  const favouriteHeight = 1.5 * sizes.favourite.coverWidth
  const gridTop = sizes.favourite.top + favouriteHeight + sizes.grid.gapAbove
  const [gridLeft, columnWidth] = [22, 164]
  for (const [index, book] of books.slice(1, 5).entries()) {
    // Books fill the grid row by row: the second and third are side by side, the fourth and fifth
    // below them.
    const [column, row] = [index % 2, Math.floor(index / 2)]
    await drawGridBook(card, book, gridLeft + columnWidth * column, gridTop + sizes.grid.rowHeight * row, sizes.grid)
  }
}

async function drawGridBook(
  { ctx, palette: { light } }: CardDrawContext, book: DrawnBook, left: number, top: number,
  { coverWidth, placeFontSize }: Sizes['grid'],
) {
  ctx.textAlign = 'center'
  const placeStyle = { font: displayFont(placeFontSize), colour: light }
  drawStyledText(ctx, String(book.place), left + 9, top + 0.95 * coverWidth, placeStyle)
  const coverLeft = left + 22
  await drawBookCover(ctx, book, coverLeft, top, coverWidth)

  const titleLeft = coverLeft + coverWidth + 8
  // A wider cover leaves less for the title, so that a book always ends 22 + 8 + 128 = 158 from
  // its left edge, within the column of 164.
  const maxTitleWidth = 128 - coverWidth
  const font = textFont(13, 600)
  const lineHeight = 16
  ctx.textAlign = 'left'
  // The lines are measured with the font of the context, so it must be set before the title is
  // split.
  ctx.font = font
  const titleLines = fitTextLines(ctx, book.title, 2, maxTitleWidth)
  // Two lines are centred around the baseline of a single one. With a cover width of 32 that is
  // 27.2 below `top`, and two lines are at 19.2 and 35.2.
  const firstBaseline = top + 0.85 * coverWidth - lineHeight * (titleLines.length - 1) / 2
  titleLines.forEach((line, row) =>
    drawStyledText(ctx, line, titleLeft, firstBaseline + lineHeight * row, { font, colour: light }))
}

async function drawFavourite(
  { ctx, palette: { accent, light } }: CardDrawContext, favourite: DrawnBook,
  { top, coverWidth, fontSize, lineHeight }: Sizes['favourite'],
) {
  const coverLeft = 28
  await drawBookCover(ctx, favourite, coverLeft, top, coverWidth, { shadow: true })

  const textLeft = coverLeft + coverWidth + 16
  // The text ends at 332 whatever the cover width. For a post it begins at 136 and is up to 196
  // wide.
  const maxWidth = 332 - textLeft
  const font = displayFont(fontSize)
  ctx.textAlign = 'left'
  ctx.font = font
  // At most three lines are kept, and each is still limited to `maxWidth` when drawn, for words
  // that are too long to wrap.
  const titleLines = wrapTextLines(ctx, `${favourite.place}. ${favourite.title}`, maxWidth).slice(0, 3)
  const coverMiddle = top + 0.75 * coverWidth
  // Centres the title on the cover, and the 8 accounts for text being placed by its baseline. In a
  // post the middle is at 147, so two lines are at 140 and 170.
  const firstBaseline = coverMiddle - (titleLines.length - 1) * lineHeight / 2 + 8
  titleLines.forEach((line, row) =>
    drawEllipsizedText(ctx, line, textLeft, firstBaseline + lineHeight * row, maxWidth, { font, colour: light }))

  if (!favourite.author) return
  // The author follows the last title line: after two lines in a post, at 140 + 60 - 4 = 196.
  const authorBaseline = firstBaseline + lineHeight * titleLines.length - 4
  const authorStyle = { font: textFont(13, 600), colour: accent }
  drawEllipsizedText(ctx, favourite.author, textLeft, authorBaseline, maxWidth, authorStyle)
}
