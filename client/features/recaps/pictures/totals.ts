import { wrapRichText } from '@/components/share/buddy/richText'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawFittedFigure, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawCoverFan } from './coverFan'

/** Draws the totals of a year. The context uses design units. */
export async function drawTotals({ ctx, palette }: CardDrawContext, slide: RecapSlide<'totals'>) {
  const { accent, light } = palette
  drawStyledText(ctx, slide.kicker, 24, 112, { font: textFont(14, 600), colour: accent })
  drawFittedFigure(ctx, slide.number, 18, 262, 320, { size: 176, colour: accent })
  drawEllipsizedText(ctx, slide.unit, 24, 306, 320, { font: displayFont(44), colour: light })

  wrapRichText(ctx, slide.sentence, 312, 15.5, 400).forEach((line, row) => {
    let x = 24
    for (const { text, font, width } of line) {
      drawStyledText(ctx, text, x, 340 + 23 * row, { font, colour: light })
      x += width
    }
  })
  await drawCoverFan(ctx, slide.covers, 430)
}
