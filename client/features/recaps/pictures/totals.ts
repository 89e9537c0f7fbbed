/*
 * Draws the slide with a year's totals on a canvas, from top to bottom: kicker, large number,
 * unit, sentence and covers. The vertical positions are fixed, so a longer sentence doesn't push
 * the covers down. Drawing ends when the promise of the cover fan resolves, so callers have to
 * await it before they use the picture.
 */
import { wrapRichText } from '@/components/share/buddy/richText'
import { displayFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawFittedFigure, drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawCoverFan } from './coverFan'
import { contentLeft, contentWidth, drawKicker, drawTextLine, figureLeft, maxTextWidth } from './layout'

/** Draws the totals of a year. The context uses design units. */
export async function drawTotals({ ctx, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'totals'>) {
  drawKicker(ctx, slide.kicker, accent)
  drawFittedFigure(ctx, slide.number, figureLeft, 262, maxTextWidth, { size: 176, colour: accent })
  drawTextLine(ctx, slide.unit, 306, displayFont(44), light)

  const [fontSize, fontWeight, lineHeight] = [15.5, 400, 23]
  // A line consists of pieces with their own font and width, so `x` moves on by the width of the
  // piece just drawn. Rows 0, 1 and 2 are drawn at 340, 363 and 386.
  wrapRichText(ctx, slide.sentence, contentWidth, fontSize, fontWeight).forEach((line, row) => {
    let x = contentLeft
    for (const { text, font, width } of line) {
      drawStyledText(ctx, text, x, 340 + lineHeight * row, { font, colour: light })
      x += width
    }
  })
  await drawCoverFan(ctx, slide.covers, 430)
}
