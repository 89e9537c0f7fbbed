import type { Context } from '../engine/canvas'
import { drawBookCover } from '../engine/covers'
import { displayFont, textFont } from '../engine/fonts'
import { cardShape, type ShareFormat } from '../engine/formats'
import { renderShareCard, type CardDrawContext } from '../engine/renderShareCard'
import { fittingSize, fitTextLines, drawEllipsizedText, drawStyledText } from '../engine/text'
import type { ShareThemeColors, ShareThemeId } from '../engine/themes'
import { centre, contentBottom, contentTop, drawRule, evenGap, drawFigureWithCaption } from './layout'
import { drawStarRow } from './stars'

export interface CardFigure {
  value: string
  label: string
}

export interface FinishedCardModel {
  book: { title: string, author: string, coverUrl: string | null }
  /** Text at the top right. */
  label: string
  /** From 0 to 5. */
  rating: number | null
  quote: string | null
  figures: CardFigure[]
}

export const drawFinishedCard = (
  model: FinishedCardModel, format: ShareFormat, theme: ShareThemeId, scale: number,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label: model.label, draw: card => draw(card, model) })

const measures = {
  tall: { cover: 126, title: 42, titleLines: 2, quote: 24, quoteLines: 3 },
  middle: { cover: 92, title: 36, titleLines: 2, quote: 20, quoteLines: 2 },
  short: { cover: 66, title: 30, titleLines: 1, quote: 20, quoteLines: 1 },
}
const figuresHeight = 61
const leastGap = 6

async function draw({ ctx, u, height, palette }: CardDrawContext, { book, rating, quote, figures }: FinishedCardModel) {
  ctx.scale(u(1), u(1))
  ctx.textAlign = 'center'
  const { cover: largestCover, title: titleSize, quote: quoteSize, ...most } = measures[cardShape(height)]
  const titleFont = displayFont(titleSize)
  const quoteFont = displayFont(quoteSize, 'italic 500')

  ctx.font = titleFont
  const titleLines = fitTextLines(ctx, book.title, most.titleLines, 312)
  ctx.font = quoteFont
  const quoteLines = quote ? fitTextLines(ctx, `“${quote}”`, most.quoteLines, 300) : []

  const texts = 1.05 * titleSize * titleLines.length + 6 + 18 + (rating === null ? 0 : 30)
  const words = [texts, 1.2 * quoteSize * quoteLines.length, figures.length && figuresHeight].filter(block => block > 0)
  // Reduce the cover if a long title and a quote need the space.
  const missing = Math.max(0, leastGap - evenGap([1.5 * largestCover, ...words], height))
  const cover = largestCover - missing * (words.length + 2) / 1.5
  const gap = Math.min(44, evenGap([1.5 * cover, ...words], height))

  let y = contentTop + gap
  await drawBookCover(ctx, book, centre - cover / 2, y, cover, { rotate: -3, shadow: true, radius: 4 })
  y += 1.5 * cover + gap

  titleLines.forEach((line, i) => {
    drawStyledText(ctx, line, centre, y + (0.85 + 1.05 * i) * titleSize, { font: titleFont, colour: palette.light })
  })
  y += 1.05 * titleSize * titleLines.length + 6

  drawEllipsizedText(ctx, book.author, centre, y + 14, 312, { font: textFont(18), colour: palette.accent })
  y += 18
  if (rating !== null) {
    drawStarRow(ctx, rating, centre - 66, y + 8, 22, palette.accent)
    y += 30
  }

  y += gap
  quoteLines.forEach((line, i) => {
    drawStyledText(ctx, line, centre, y + (0.95 + 1.2 * i) * quoteSize, { font: quoteFont, colour: palette.light })
  })
  if (figures.length) drawFigures(ctx, figures, contentBottom(height) - figuresHeight, palette)
}

function drawFigures(ctx: Context, figures: readonly CardFigure[], top: number, palette: ShareThemeColors) {
  drawRule(ctx, top, palette)
  const column = 312 / figures.length
  const size = fittingSize(ctx, figures.map(({ value }) => value), column - 6, 33, displayFont)
  figures.forEach(({ value, label }, i) => {
    const x = 24 + column * (i + 0.5)
    drawFigureWithCaption(ctx, palette, x, { text: value, y: top + 38, size }, { text: label, y: top + 59 })
  })
}
