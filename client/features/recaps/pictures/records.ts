import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawFittedFigure, drawEllipsizedText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { contentLeft, drawKicker } from './layout'

const rowHeight = 148

/** Draws up to three records, vertically centred. */
export async function drawRecords({ ctx, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'records'>) {
  drawKicker(ctx, slide.kicker, accent)
  const top = 144 + (3 - slide.items.length) * rowHeight / 2
  for (const [row, { label, title, value, book, figure = '' }] of slide.items.entries()) {
    const y = top + row * rowHeight
    if (book) {
      await drawBookCover(ctx, book, contentLeft, y, 72, { shadow: true })
    } else {
      ctx.textAlign = 'center'
      drawFittedFigure(ctx, figure, 60, y + 80, 80, { size: 88, colour: accent })
      ctx.textAlign = 'left'
    }
    drawEllipsizedText(ctx, label, 116, y + 30, 220, { font: textFont(14, 600), colour: accent })
    drawEllipsizedText(ctx, title, 116, y + 66, 220, { font: displayFont(32), colour: light })
    drawEllipsizedText(ctx, value, 116, y + 92, 220, { font: textFont(16), colour: light })
  }
}
