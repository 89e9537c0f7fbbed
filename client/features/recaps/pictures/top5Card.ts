import { centre } from '@/components/share/cards/layout'
import type { Context } from '@/components/share/engine/canvas'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fitTextLines, wrapTextLines, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeColors, ShareThemeId } from '@/components/share/engine/themes'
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
    card.ctx.scale(card.u(1), card.u(1))
    if (format === 'story') await drawWithRows(card, model)
    else await drawWithGrid(card, model, sizes[format])
  },
})

function drawWithRows(card: CardDrawContext, { title, books }: Top5CardModel) {
  const { ctx, palette } = card
  ctx.textAlign = 'center'
  drawEllipsizedText(ctx, title, centre, 58, 320, { font: displayFont(36), colour: palette.accent })
  return drawRanking(card, books, {
    cover: 76, title: 290, rows: { top: 308, step: 62, cover: 36, number: 37, title: 32 },
  })
}

const sizes = {
  post: {
    title: { size: 34, y: 54 }, top: 78, cover: 92, words: { size: 28, line: 30 },
    grid: { gap: 22, row: 58, cover: 32, place: 28 },
  },
  square: {
    title: { size: 30, y: 46 }, top: 64, cover: 64, words: { size: 24, line: 26 },
    grid: { gap: 14, row: 48, cover: 26, place: 24 },
  },
}
type Sizes = typeof sizes.post

/** Draws the favourite at the top, and the other books in two columns below. */
async function drawWithGrid({ ctx, palette }: CardDrawContext, { title, books }: Top5CardModel, sizes: Sizes) {
  const { top, cover, grid } = sizes
  const [favourite] = books
  ctx.textAlign = 'center'
  drawEllipsizedText(ctx, title, centre, sizes.title.y, 320, {
    font: displayFont(sizes.title.size), colour: palette.accent,
  })
  if (!favourite) return
  await drawBookCover(ctx, favourite, 28, top, cover, { shadow: true })
  drawFavouriteText(ctx, favourite, sizes, palette)

  for (const [index, book] of books.slice(1, 5).entries()) {
    const [column, row] = [index % 2, Math.floor(index / 2)]
    const x = 22 + 164 * column
    const y = top + 1.5 * cover + grid.gap + grid.row * row
    ctx.textAlign = 'center'
    drawStyledText(ctx, String(book.place), x + 9, y + 0.95 * grid.cover, {
      font: displayFont(grid.place), colour: palette.light,
    })
    await drawBookCover(ctx, book, x + 22, y, grid.cover)
    ctx.textAlign = 'left'
    drawSmallTitle(ctx, book.title, x + 30 + grid.cover, y + 0.85 * grid.cover, 128 - grid.cover, palette.light)
  }
}

function drawSmallTitle(ctx: Context, title: string, x: number, y: number, width: number, colour: string) {
  const font = textFont(13, 600)
  ctx.font = font
  const lines = fitTextLines(ctx, title, 2, width)
  const firstLineY = y - 16 * (lines.length - 1) / 2
  lines.forEach((line, row) => drawStyledText(ctx, line, x, firstLineY + 16 * row, { font, colour }))
}

/** Draws title and author of the favourite beside its cover. */
function drawFavouriteText(
  ctx: Context, { place, title, author }: DrawnBook, { top, cover, words }: Sizes, { accent, light }: ShareThemeColors,
) {
  const left = 44 + cover
  const width = 332 - left
  const font = displayFont(words.size)
  ctx.textAlign = 'left'
  ctx.font = font
  const lines = wrapTextLines(ctx, `${place}. ${title}`, width).slice(0, 3)
  const titleY = top + 0.75 * cover - (lines.length - 1) * words.line / 2 + 8
  lines.forEach((line, row) =>
    drawEllipsizedText(ctx, line, left, titleY + words.line * row, width, { font, colour: light }))
  if (!author) return
  drawEllipsizedText(ctx, author, left, titleY + words.line * lines.length - 4, width, {
    font: textFont(13, 600), colour: accent,
  })
}
