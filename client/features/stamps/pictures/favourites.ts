/*
 * Draws a year's favourite books from top to bottom: the kicker, one large cover with its title,
 * then compact rows. Canvas alignment persists between calls, so it is switched before each
 * centred or left-aligned part and left at 'left' on return.
 */
import { centre } from '@/components/share/cards/layout'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { writeFitting, writeText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/stamps/yearReview'

/** The best book of the year, and up to four more below it. */
export async function drawFavourites({ ctx, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'top5'>) {
  writeText(ctx, slide.kicker, 24, 112, { font: textFont(14, 600), colour: accent })
  const [best, ...others] = slide.books.slice(0, 5)
  // Without books, the slide shows only its kicker.
  if (!best) return
  await drawBookCover(ctx, best, 120, 132, 120, { shadow: true })
  ctx.textAlign = 'center'
  writeFitting(ctx, `1. ${best.title}`, centre, 352, 312, { font: displayFont(28), colour: light })

  for (const [row, book] of others.entries()) {
    // Rows are 64 apart: the second book starts at 380, the fifth at 380 + 64 * 3 = 572.
    const y = 380 + 64 * row
    ctx.textAlign = 'center'
    writeText(ctx, String(row + 2), 34, y + 42, { font: displayFont(30), colour: light })
    ctx.textAlign = 'left'
    await drawBookCover(ctx, book, 56, y, 38)
    writeFitting(ctx, book.title, 108, y + 34, 230, { font: textFont(15, 600), colour: light })
  }
  ctx.textAlign = 'left'
}
