import { roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingFontSize, fitTextLines, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { contentLeft, contentRight, contentWidth, drawKicker, maxTextWidth } from './layout'

export function drawIntro({ ctx, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'intro'>) {
  const baselines = { kicker: 150, year: 300, title: 360, text: 398 }
  drawStyledText(ctx, slide.kicker, contentLeft, baselines.kicker, { font: textFont(13, 600), colour: accent })
  const yearStyle = { font: displayFont(150), colour: accent }
  drawEllipsizedText(ctx, slide.year, 20, baselines.year, maxTextWidth, yearStyle)
  const titleStyle = { font: displayFont(introTitleSize(ctx, slide.title)), colour: light }
  drawEllipsizedText(ctx, slide.title, contentLeft, baselines.title, maxTextWidth, titleStyle)
  const font = textFont(15.5)
  const lineHeight = 23
  ctx.font = font
  fitTextLines(ctx, slide.text, 3, maxTextWidth).forEach((line, row) => {
    drawStyledText(ctx, line, contentLeft, baselines.text + lineHeight * row, { font, colour: light })
  })
}

/** Returns a smaller font size for languages with a longer title. */
function introTitleSize(ctx: Context, title: string): number {
  const maxSize = 40
  const maxWidth = 318
  ctx.font = displayFont(maxSize)
  const fittingScale = maxWidth / ctx.measureText(title).width
  return maxSize * Math.max(0.7, Math.min(1, fittingScale))
}

type Chapter = Pick<RecapSlide<'genres' | 'months'>, 'kicker' | 'name' | 'sub'>

/** Draws the heading, with the name on one or two lines. Returns the baseline of its last line. */
function drawHeading({ ctx, palette: { accent, light } }: CardDrawContext, { kicker, name, sub }: Chapter): number {
  const baselines = { name: 176, sub: 208 }
  const lineHeight = 50
  drawKicker(ctx, kicker, accent)
  const font = displayFont(52)
  ctx.font = font
  const nameLines = fitTextLines(ctx, name, 2, contentWidth)
  nameLines.forEach((line, row) =>
    drawStyledText(ctx, line, contentLeft, baselines.name + row * lineHeight, { font, colour: accent }))
  const heightOfFurtherLines = (nameLines.length - 1) * lineHeight
  const subStyle = { font: textFont(16), colour: light }
  const headingBottom = baselines.sub + heightOfFurtherLines
  drawEllipsizedText(ctx, sub, contentLeft, headingBottom, maxTextWidth, subStyle)
  return headingBottom
}

function fillBar(ctx: Context, x: number, y: number, width: number, height: number, colour: string) {
  // Limit the radius for low bars.
  roundedRectPath(ctx, x, y, width, height, Math.min(4, height / 2))
  ctx.fillStyle = colour
  ctx.fill()
}

export function drawGenres(card: CardDrawContext, slide: RecapSlide<'genres'>) {
  const headingBottom = drawHeading(card, slide)
  const rowHeight = 54
  slide.rows.slice(0, 5).forEach((genre, row) => drawGenre(card, genre, headingBottom + 54 + rowHeight * row))
}

function drawGenre(
  { ctx, palette: { accent, light }, keepFree }: CardDrawContext,
  { label, percent, share: percentText }: RecapSlide<'genres'>['rows'][number], baseline: number,
) {
  const font = textFont(15, 600)
  const maxNameWidth = 240
  drawEllipsizedText(ctx, label, contentLeft, baseline, maxNameWidth, { font, colour: light })
  ctx.textAlign = 'right'
  drawStyledText(ctx, percentText, contentRight, baseline, { font, colour: accent })
  ctx.textAlign = 'left'

  const barTop = baseline + 10
  const barHeight = 8
  const barWidth = Math.max(barHeight, contentWidth * percent / 100)
  keepFree(contentLeft, barTop, contentWidth, barHeight)
  fillBar(ctx, contentLeft, barTop, contentWidth, barHeight, 'rgba(255,255,255,0.14)')
  fillBar(ctx, contentLeft, barTop, barWidth, barHeight, accent)
}

export function drawMonths(card: CardDrawContext, slide: RecapSlide<'months'>) {
  const headingBottom = drawHeading(card, slide)
  drawMonthChart(card, slide, headingBottom + 42)
  if (slide.streak) drawStreak(card, slide, headingBottom + 292)
}

function drawMonthChart(
  { ctx, palette: { accent, light }, keepFree }: CardDrawContext,
  { perMonth: bookCounts, highlight: bestMonths, letters }: RecapSlide<'months'>, top: number,
) {
  const chartHeight = 170
  const chartBottom = top + chartHeight
  const [monthWidth, barWidth] = [26, 20]
  const mostBooks = Math.max(1, ...bookCounts)
  keepFree(contentLeft, top, contentWidth, chartHeight)
  ctx.textAlign = 'center'
  bookCounts.forEach((count, month) => {
    const monthCentre = contentLeft + monthWidth * (month + 0.5)
    const minHeight = count ? 6 : 2
    const height = Math.max(minHeight, chartHeight * count / mostBooks)
    const colour = bestMonths.includes(month + 1) ? accent : 'rgba(255,255,255,0.28)'
    fillBar(ctx, monthCentre - barWidth / 2, chartBottom - height, barWidth, height, colour)
    const letterStyle = { font: textFont(12, 600), colour: light }
    drawStyledText(ctx, letters[month] ?? '', monthCentre, chartBottom + 20, letterStyle)
  })
  ctx.textAlign = 'left'
}

function drawStreak(
  { ctx, palette: { accent, light } }: CardDrawContext, { streakKicker, streak }: RecapSlide<'months'>,
  kickerBaseline: number,
) {
  drawStyledText(ctx, streakKicker, contentLeft, kickerBaseline, { font: textFont(13, 600), colour: accent })
  const streakFont = displayFont(fittingFontSize(ctx, [streak], contentWidth, 40, displayFont))
  drawStyledText(ctx, streak, contentLeft, kickerBaseline + 42, { font: streakFont, colour: light })
}
