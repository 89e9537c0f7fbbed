import { centre } from '@/components/share/cards/layout'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RankedBook } from '@/utils/recaps/top5'
import { contentWidth } from './layout'

export type DrawnBook = Pick<RankedBook, 'place' | 'title' | 'author' | 'coverUrl'>

/** Vertical positions of the first book's cover and title, and sizes and positions in the rows below. */
interface RankingLayout {
  cover: number
  title: number
  rows: { top: number, step: number, cover: number, number: number, title: number }
}

/** Draws the first book in a large size, and up to four more in rows. */
export async function drawRanking(
  { ctx, palette: { light } }: CardDrawContext, books: readonly DrawnBook[], { cover, title, rows }: RankingLayout,
) {
  const [favourite, ...others] = books.slice(0, 5)
  if (!favourite) return
  await drawBookCover(ctx, favourite, centre - 60, cover, 120, { shadow: true })
  ctx.textAlign = 'center'
  const favouriteTitle = `${favourite.place}. ${favourite.title}`
  drawEllipsizedText(ctx, favouriteTitle, centre, title, contentWidth, { font: displayFont(28), colour: light })

  for (const [row, book] of others.entries()) {
    const y = rows.top + rows.step * row
    ctx.textAlign = 'center'
    drawStyledText(ctx, String(book.place), 72 - rows.cover, y + rows.number, { font: displayFont(30), colour: light })
    ctx.textAlign = 'left'
    await drawBookCover(ctx, book, 56, y, rows.cover)
    drawEllipsizedText(ctx, book.title, 70 + rows.cover, y + rows.title, 230, {
      font: textFont(15, 600), colour: light,
    })
  }
  ctx.textAlign = 'left'
}
