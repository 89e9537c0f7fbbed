import { wrapRichText } from '@/components/share/buddy/richText'
import { displayFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawFittedFigure, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawCoverFan } from './coverFan'
import { contentLeft, contentWidth, drawKicker, figureLeft, maxTextWidth } from './layout'

const baselines = { number: 262, unit: 306, sentence: 340 }
const coversTop = 430

/** Draws the totals of a year. The context uses design units. */
export async function drawTotals({ ctx, palette }: CardDrawContext, slide: RecapSlide<'totals'>) {
  const { accent, light } = palette
  drawKicker(ctx, slide.kicker, accent)
  drawFittedFigure(ctx, slide.number, figureLeft, baselines.number, maxTextWidth, { size: 176, colour: accent })
  const unitStyle = { font: displayFont(44), colour: light }
  drawEllipsizedText(ctx, slide.unit, contentLeft, baselines.unit, maxTextWidth, unitStyle)

  const [fontSize, fontWeight, lineHeight] = [15.5, 400, 23]
  wrapRichText(ctx, slide.sentence, contentWidth, fontSize, fontWeight).forEach((line, row) => {
    let x = contentLeft
    for (const { text, font, width } of line) {
      drawStyledText(ctx, text, x, baselines.sentence + lineHeight * row, { font, colour: light })
      x += width
    }
  })
  await drawCoverFan(ctx, slide.covers, coversTop)
}
