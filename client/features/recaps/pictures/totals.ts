import { wrapRichText } from '@/components/share/buddy/richText'
import { displayFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawFittedFigure, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawCoverFan } from './coverFan'
import { contentLeft, contentWidth, drawKicker } from './layout'

/** Draws the totals of a year. The context uses design units. */
export async function drawTotals({ ctx, palette }: CardDrawContext, slide: RecapSlide<'totals'>) {
  const { accent, light } = palette
  drawKicker(ctx, slide.kicker, accent)
  drawFittedFigure(ctx, slide.number, 18, 262, 320, { size: 176, colour: accent })
  drawEllipsizedText(ctx, slide.unit, contentLeft, 306, 320, { font: displayFont(44), colour: light })

  wrapRichText(ctx, slide.sentence, contentWidth, 15.5, 400).forEach((line, row) => {
    let x = contentLeft
    for (const { text, font, width } of line) {
      drawStyledText(ctx, text, x, 340 + 23 * row, { font, colour: light })
      x += width
    }
  })
  await drawCoverFan(ctx, slide.covers, 430)
}
