/*
 * Draws the intro, genres and months slides in design units. Genres and months share a heading,
 * whose returned baseline moves everything below it down when the name needs a second line. Both
 * also draw their bars with `fillBar`. Text is left-aligned by default, and functions that change
 * the alignment set it back before they return.
 */
import { roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawEllipsizedText, drawFittedFigure, drawStyledText, fitTextLines, measureTextWidth } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { contentLeft, contentRight, contentWidth, drawKicker, drawTextLine, maxTextWidth } from './layout'

export function drawIntro({ ctx, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'intro'>) {
  drawStyledText(ctx, slide.kicker, contentLeft, 150, { font: textFont(13, 600), colour: accent })
  drawEllipsizedText(ctx, slide.year, 20, 300, maxTextWidth, { font: displayFont(150), colour: accent })
  drawTextLine(ctx, slide.title, 360, displayFont(introTitleSize(ctx, slide.title)), light)

  const font = textFont(15.5)
  const lineHeight = 23
  // `fitTextLines` gets no font and measures with that of the context, so the font must be set
  // first.
  ctx.font = font
  fitTextLines(ctx, slide.text, 3, maxTextWidth).forEach((line, row) => {
    drawStyledText(ctx, line, contentLeft, 398 + lineHeight * row, { font, colour: light })
  })
}

/** Returns a smaller font size for languages with a longer title. */
function introTitleSize(ctx: Context, title: string): number {
  const [maxSize, maxWidth] = [40, 318]
  const fittingScale = maxWidth / measureTextWidth(ctx, title, displayFont(maxSize))
  // A title 400 wide at size 40 is scaled by 318 / 400 = 0.795, to 31.8. The size never goes below
  // 28, and `drawTextLine` shortens a title that is still too long.
  return maxSize * Math.max(0.7, Math.min(1, fittingScale))
}

type Chapter = Pick<RecapSlide<'genres' | 'months'>, 'kicker' | 'name' | 'sub'>

/** Draws the heading, with the name on one or two lines. Returns the baseline of its last line. */
function drawHeading({ ctx, palette: { accent, light } }: CardDrawContext, { kicker, name, sub }: Chapter): number {
  drawKicker(ctx, kicker, accent)
  const font = displayFont(52)
  const lineHeight = 50
  ctx.font = font
  const nameLines = fitTextLines(ctx, name, 2, contentWidth)
  nameLines.forEach((line, row) =>
    drawStyledText(ctx, line, contentLeft, 176 + row * lineHeight, { font, colour: accent }))
  // The line below the name is at 208 after one line and at 258 after two.
  const headingBottom = 208 + (nameLines.length - 1) * lineHeight
  drawTextLine(ctx, sub, headingBottom, textFont(16), light)
  return headingBottom
}

function fillBar(ctx: Context, x: number, y: number, width: number, height: number, colour: string) {
  // Limit the radius for low bars.
  roundedRectPath(ctx, x, y, width, height, Math.min(4, height / 2))
  ctx.fillStyle = colour
  ctx.fill()
}

export function drawGenres(card: CardDrawContext, slide: RecapSlide<'genres'>) {
  const { ctx, palette: { accent, light }, keepFree } = card
  // The first row is at 262 or 312, depending on the lines of the name.
  const firstBaseline = drawHeading(card, slide) + 54
  const font = textFont(15, 600)
  const [rowHeight, barHeight, maxNameWidth] = [54, 8, 240]
  slide.rows.slice(0, 5).forEach(({ label, percent, share: percentText }, row) => {
    const baseline = firstBaseline + rowHeight * row
    drawEllipsizedText(ctx, label, contentLeft, baseline, maxNameWidth, { font, colour: light })
    ctx.textAlign = 'right'
    drawStyledText(ctx, percentText, contentRight, baseline, { font, colour: accent })
    ctx.textAlign = 'left'

    const barTop = baseline + 10
    // A bar is at least as wide as it is high, so that its rounded ends keep their shape. 25
    // percent gives 78, but 1 percent would give only 3.12 and is widened to 8.
    const barWidth = Math.max(barHeight, contentWidth * percent / 100)
    keepFree(contentLeft, barTop, contentWidth, barHeight)
    fillBar(ctx, contentLeft, barTop, contentWidth, barHeight, 'rgba(255,255,255,0.14)')
    fillBar(ctx, contentLeft, barTop, barWidth, barHeight, accent)
  })
}

export function drawMonths(card: CardDrawContext, slide: RecapSlide<'months'>) {
  const headingBottom = drawHeading(card, slide)
  // After a one-line name the chart reaches from 250 to 420, its letters are at 440 and the streak
  // begins at 500.
  drawMonthChart(card, slide, headingBottom + 42)
  if (!slide.streak) return

  const { ctx, palette: { accent, light } } = card
  drawStyledText(ctx, slide.streakKicker, contentLeft, headingBottom + 292, { font: textFont(13, 600), colour: accent })
  drawFittedFigure(ctx, slide.streak, contentLeft, headingBottom + 334, contentWidth, { size: 40, colour: light })
}

function drawMonthChart(
  { ctx, palette: { accent, light }, keepFree }: CardDrawContext,
  { perMonth: bookCounts, highlight: bestMonths, letters }: RecapSlide<'months'>, top: number,
) {
  const chartHeight = 170
  const chartBottom = top + chartHeight
  const [monthWidth, barWidth] = [26, 20]
  // The minimum of 1 avoids a division by zero in a year without books.
  const mostBooks = Math.max(1, ...bookCounts)
  keepFree(contentLeft, top, contentWidth, chartHeight)
  ctx.textAlign = 'center'
  bookCounts.forEach((count, month) => {
    // Twelve months of 26 fill the content width of 312 exactly. The first is centred at 24 + 13 =
    // 37.
    const monthCentre = contentLeft + monthWidth * (month + 0.5)
    const minHeight = count ? 6 : 2
    // A month with books stays visibly higher than an empty one: 1 book where the best month has
    // 40 would give 4.25 and is raised to 6, while an empty month gets a line of 2.
    const height = Math.max(minHeight, chartHeight * count / mostBooks)
    // `bestMonths` counts from 1, but `month` is an index from 0.
    const colour = bestMonths.includes(month + 1) ? accent : 'rgba(255,255,255,0.28)'
    fillBar(ctx, monthCentre - barWidth / 2, chartBottom - height, barWidth, height, colour)
    drawStyledText(ctx, letters[month] ?? '', monthCentre, chartBottom + 20, { font: textFont(12, 600), colour: light })
  })
  ctx.textAlign = 'left'
}
