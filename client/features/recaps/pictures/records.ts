/*
 * Draws the records slide, with one row per record: a book cover or a large figure on the left,
 * and three lines of text beside it. `drawRecords` places the rows and waits for each before the
 * next.
 */
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawFittedFigure, drawEllipsizedText } from '@/components/share/engine/text'
import type { RecapRecord, RecapSlide } from '@/utils/recaps/yearReview'
import { contentLeft, drawKicker } from './layout'

const maxRecords = 3
const rowHeight = 148

export async function drawRecords(card: CardDrawContext, { kicker, items }: RecapSlide<'records'>) {
  drawKicker(card.ctx, kicker, card.palette.accent)
  const unusedHeight = (maxRecords - items.length) * rowHeight
  // Fewer records are centred in the space for three: the first row begins at 144 for three, 218
  // for two and 292 for one.
  const firstRowTop = 144 + unusedHeight / 2
  for (const [row, record] of items.entries()) await drawRecord(card, record, firstRowTop + row * rowHeight)
}

async function drawRecord(
  { ctx, palette: { accent, light } }: CardDrawContext, { label, title, value, book, figure = '' }: RecapRecord,
  top: number,
) {
  const coverWidth = 72
  if (book) {
    await drawBookCover(ctx, book, contentLeft, top, coverWidth, { shadow: true })
  } else {
    const maxFigureWidth = 80
    ctx.textAlign = 'center'
    // The figure takes the place of the cover and is centred on it. It may be 80 wide, so it can
    // extend 4 beyond the cover's 72 on both sides.
    drawFittedFigure(ctx, figure, contentLeft + coverWidth / 2, top + 80, maxFigureWidth, { size: 88, colour: accent })
    ctx.textAlign = 'left'
  }
  const textLeft = contentLeft + coverWidth + 20
  const maxWidth = 220
  drawEllipsizedText(ctx, label, textLeft, top + 30, maxWidth, { font: textFont(14, 600), colour: accent })
  drawEllipsizedText(ctx, title, textLeft, top + 66, maxWidth, { font: displayFont(32), colour: light })
  drawEllipsizedText(ctx, value, textLeft, top + 92, maxWidth, { font: textFont(16), colour: light })
}
