import { roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingSize, fitTextLines, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { contentLeft, contentRight, contentWidth, drawKicker } from './layout'

const titleSize = 40

export function drawIntro({ ctx, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'intro'>) {
  drawStyledText(ctx, slide.kicker, contentLeft, 150, { font: textFont(13, 600), colour: accent })
  drawEllipsizedText(ctx, slide.year, 20, 300, 320, { font: displayFont(150), colour: accent })

  // Reduce the font size for languages with a longer title.
  ctx.font = displayFont(titleSize)
  const fittingScale = 318 / ctx.measureText(slide.title).width
  const scale = Math.max(0.7, Math.min(1, fittingScale))
  drawEllipsizedText(ctx, slide.title, contentLeft, 360, 320, { font: displayFont(titleSize * scale), colour: light })
  const font = textFont(15.5)
  ctx.font = font
  fitTextLines(ctx, slide.text, 3, 320).forEach((line, row) => {
    drawStyledText(ctx, line, contentLeft, 398 + 23 * row, { font, colour: light })
  })
}

type Chapter = Pick<RecapSlide<'genres' | 'months'>, 'kicker' | 'name' | 'sub'>

const [nameSize, nameLineHeight] = [52, 50]

/** Draws the heading on one or two lines. Returns the height of the second line, or 0. */
function drawHeading({ ctx, palette: { accent, light } }: CardDrawContext, { kicker, name, sub }: Chapter): number {
  drawKicker(ctx, kicker, accent)
  const font = displayFont(nameSize)
  ctx.font = font
  const lines = fitTextLines(ctx, name, 2, contentWidth)
  lines.forEach((line, row) =>
    drawStyledText(ctx, line, contentLeft, 176 + row * nameLineHeight, { font, colour: accent }))
  const extraHeight = (lines.length - 1) * nameLineHeight
  drawEllipsizedText(ctx, sub, contentLeft, 208 + extraHeight, 320, { font: textFont(16), colour: light })
  return extraHeight
}

function fillBar(ctx: Context, x: number, y: number, width: number, height: number, colour: string) {
  // Limit the radius for low bars.
  roundedRectPath(ctx, x, y, width, height, Math.min(4, height / 2))
  ctx.fillStyle = colour
  ctx.fill()
}

export function drawGenres(card: CardDrawContext, slide: RecapSlide<'genres'>) {
  const { ctx, palette: { accent, light }, keepFree } = card
  const top = 262 + drawHeading(card, slide)
  const font = textFont(15, 600)
  slide.rows.slice(0, 5).forEach(({ label, percent, share }, row) => {
    const y = top + 54 * row
    drawEllipsizedText(ctx, label, contentLeft, y, 240, { font, colour: light })
    ctx.textAlign = 'right'
    drawStyledText(ctx, share, contentRight, y, { font, colour: accent })
    ctx.textAlign = 'left'
    keepFree(contentLeft, y + 10, contentWidth, 8)
    fillBar(ctx, contentLeft, y + 10, contentWidth, 8, 'rgba(255,255,255,0.14)')
    fillBar(ctx, contentLeft, y + 10, Math.max(8, contentWidth * percent / 100), 8, accent)
  })
}

const chartHeight = 170

export function drawMonths(card: CardDrawContext, slide: RecapSlide<'months'>) {
  const { ctx, palette: { accent, light }, keepFree } = card
  const extraHeight = drawHeading(card, slide)
  const chartBottom = 250 + extraHeight + chartHeight
  const mostBooks = Math.max(1, ...slide.perMonth)
  keepFree(contentLeft, chartBottom - chartHeight, contentWidth, chartHeight)
  ctx.textAlign = 'center'
  slide.perMonth.forEach((count, month) => {
    const x = contentLeft + 26 * month
    const minHeight = count ? 6 : 2
    const height = Math.max(minHeight, chartHeight * count / mostBooks)
    const colour = slide.highlight.includes(month + 1) ? accent : 'rgba(255,255,255,0.28)'
    fillBar(ctx, x + 3, chartBottom - height, 20, height, colour)
    const letter = slide.letters[month] ?? ''
    drawStyledText(ctx, letter, x + 13, chartBottom + 20, { font: textFont(12, 600), colour: light })
  })
  ctx.textAlign = 'left'
  if (slide.streak) drawStreak(card, slide, 500 + extraHeight)
}

function drawStreak(
  { ctx, palette: { accent, light } }: CardDrawContext, { streakKicker, streak }: RecapSlide<'months'>, y: number,
) {
  drawStyledText(ctx, streakKicker, contentLeft, y, { font: textFont(13, 600), colour: accent })
  const streakFont = displayFont(fittingSize(ctx, [streak], contentWidth, 40, displayFont))
  drawStyledText(ctx, streak, contentLeft, y + 42, { font: streakFont, colour: light })
}
