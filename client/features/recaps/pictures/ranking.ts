/*
 * Draws a ranking of up to five books, the first with a large centred cover and the others in rows
 * below. The caller supplies the vertical measures, so that images with different headings can
 * share this code. Covers are drawn one after another, and each step sets the text alignment it
 * needs.
 */
import { centreX } from '@/components/share/cards/layout'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RankedBook } from '@/utils/recaps/top5'
import { contentWidth } from './layout'

export type DrawnBook = Pick<RankedBook, 'place' | 'title' | 'author' | 'coverUrl'>

/** Vertical positions of the first book's cover and title, and measures of the rows below, with offsets in each row. */
interface RankingLayout {
  coverTop: number
  titleBaseline: number
  /**
   * `top` and `placeCentre` are positions in the image, while both offsets are baselines counted
   * from the top of a row.
   */
  rows: Record<'top' | 'height' | 'coverWidth' | 'placeCentre' | 'placeOffset' | 'titleOffset', number>
}

/** Draws the first book in a large size, and up to four more in rows. */
export async function drawRanking(card: CardDrawContext, books: readonly DrawnBook[], layout: RankingLayout) {
  const { ctx, palette: { light } } = card
  const [favourite, ...others] = books.slice(0, 5)
  // An empty list draws nothing and leaves the alignment as it was.
  if (!favourite) return
  const favouriteWidth = 120
  await drawBookCover(ctx, favourite, centreX - favouriteWidth / 2, layout.coverTop, favouriteWidth, { shadow: true })
  ctx.textAlign = 'center'
  const favouriteTitle = `${favourite.place}. ${favourite.title}`
  const titleStyle = { font: displayFont(28), colour: light }
  drawEllipsizedText(ctx, favouriteTitle, centreX, layout.titleBaseline, contentWidth, titleStyle)

  for (const [index, book] of others.entries()) {
    // With a top of 380 and a height of 64, the rows begin at 380, 444, 508 and 572.
    await drawRankingRow(card, book, layout.rows.top + layout.rows.height * index, layout.rows)
  }
  // The rows already end with left alignment, but a ranking of one book has no rows and would
  // leave it centred.
  ctx.textAlign = 'left'
}

async function drawRankingRow(
  { ctx, palette: { light } }: CardDrawContext, book: DrawnBook, top: number,
  { coverWidth, placeCentre, placeOffset, titleOffset }: RankingLayout['rows'],
) {
  const coverLeft = 56
  const titleLeft = coverLeft + coverWidth + 14
  const maxTitleWidth = 230
  ctx.textAlign = 'center'
  drawStyledText(ctx, String(book.place), placeCentre, top + placeOffset, { font: displayFont(30), colour: light })
  ctx.textAlign = 'left'
  await drawBookCover(ctx, book, coverLeft, top, coverWidth)
  const titleStyle = { font: textFont(15, 600), colour: light }
  drawEllipsizedText(ctx, book.title, titleLeft, top + titleOffset, maxTitleWidth, titleStyle)
}
