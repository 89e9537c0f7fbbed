import type { Context } from '../engine/canvas'
import { drawBookCover } from '../engine/covers'
import { displayFont, textFont } from '../engine/fonts'
import { cardShape, type ShareFormat } from '../engine/formats'
import { renderShareCard, type CardDrawContext } from '../engine/renderShareCard'
import { fittingFontSize, fitTextLines, drawEllipsizedText, drawStyledText } from '../engine/text'
import type { ShareThemeColors, ShareThemeId } from '../engine/themes'
import { centreX, contentBottom, contentTop, drawRule, evenGap, drawFigureWithCaption } from './layout'
import { drawStarRow, starRowWidth } from './stars'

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
  renderShareCard({ format, theme, scale, label: model.label, draw: card => drawContent(card, model) })

const sizesByShape = {
  tall: { cover: 126, title: 42, maxTitleLines: 2, quote: 24, maxQuoteLines: 3 },
  middle: { cover: 92, title: 36, maxTitleLines: 2, quote: 20, maxQuoteLines: 2 },
  short: { cover: 66, title: 30, maxTitleLines: 1, quote: 20, maxQuoteLines: 1 },
}
type Sizes = typeof sizesByShape[keyof typeof sizesByShape]
const textWidth = 312
const quoteWidth = 300
const coverRatio = 1.5
const spaceBelowTitle = 6
const authorText = { font: textFont(18), baseline: 14, height: 18 }
const stars = { size: 22, top: 8, height: 30 }
const figuresRow = { height: 61, maxSize: 33, valueBaseline: 38, captionBaseline: 59, columnGap: 6 }
const minGap = 6
const maxGap = 44

/** Lines of text with the same font. The line height and the first baseline are relative to the font size. */
interface TextBlock {
  lines: string[]
  font: string
  size: number
  lineHeight: number
  baseline: number
}

const blockHeight = ({ lines, size, lineHeight }: TextBlock) => lineHeight * size * lines.length

async function drawContent({ ctx, u: toPixels, height, palette }: CardDrawContext, model: FinishedCardModel) {
  const { book, rating, figures } = model
  ctx.scale(toPixels(1), toPixels(1))
  ctx.textAlign = 'center'
  const { title, quote, coverWidth, gap } = calculateLayout(ctx, model, height)

  let y = contentTop + gap
  await drawBookCover(ctx, book, centreX - coverWidth / 2, y, coverWidth, { rotate: -3, shadow: true, radius: 4 })
  y += coverRatio * coverWidth + gap

  drawTextBlock(ctx, title, y, palette.light)
  y += blockHeight(title) + spaceBelowTitle

  const authorStyle = { font: authorText.font, colour: palette.accent }
  drawEllipsizedText(ctx, book.author, centreX, y + authorText.baseline, textWidth, authorStyle)
  y += authorText.height

  if (rating !== null) {
    drawStarRow(ctx, rating, centreX - starRowWidth(stars.size) / 2, y + stars.top, stars.size, palette.accent)
    y += stars.height
  }

  drawTextBlock(ctx, quote, y + gap, palette.light)
  if (figures.length) drawFigures(ctx, figures, contentBottom(height) - figuresRow.height, palette)
}

function calculateLayout(ctx: Context, model: FinishedCardModel, height: number) {
  const sizes = sizesByShape[cardShape(height)]
  const { title, quote } = wrapTexts(ctx, model, sizes)
  const ratingHeight = model.rating === null ? 0 : stars.height
  const bookHeight = blockHeight(title) + spaceBelowTitle + authorText.height + ratingHeight
  const figuresHeight = model.figures.length ? figuresRow.height : 0
  const textHeights = [bookHeight, blockHeight(quote), figuresHeight].filter(textHeight => textHeight > 0)
  const coverWidth = reduceCoverToFit(sizes.cover, textHeights, height)
  const gap = Math.min(maxGap, gapBetweenBlocks(coverWidth, textHeights, height))
  return { title, quote, coverWidth, gap }
}

const gapBetweenBlocks = (coverWidth: number, textHeights: readonly number[], height: number) =>
  evenGap([coverRatio * coverWidth, ...textHeights], height)

/** Reduces the width of the cover if a long title and a quote would leave too little space between the blocks. */
function reduceCoverToFit(coverWidth: number, textHeights: readonly number[], height: number): number {
  const blockCount = textHeights.length + 1
  const gapCount = blockCount + 1
  const missingGap = Math.max(0, minGap - gapBetweenBlocks(coverWidth, textHeights, height))
  const missingHeight = missingGap * gapCount
  return coverWidth - missingHeight / coverRatio
}

function wrapTexts(
  ctx: Context, { book, quote }: FinishedCardModel, sizes: Sizes,
): Record<'title' | 'quote', TextBlock> {
  const titleFont = displayFont(sizes.title)
  ctx.font = titleFont
  const titleLines = fitTextLines(ctx, book.title, sizes.maxTitleLines, textWidth)

  const quoteFont = displayFont(sizes.quote, 'italic 500')
  ctx.font = quoteFont
  const quoteLines = quote ? fitTextLines(ctx, `“${quote}”`, sizes.maxQuoteLines, quoteWidth) : []

  return {
    title: { lines: titleLines, font: titleFont, size: sizes.title, lineHeight: 1.05, baseline: 0.85 },
    quote: { lines: quoteLines, font: quoteFont, size: sizes.quote, lineHeight: 1.2, baseline: 0.95 },
  }
}

function drawTextBlock(ctx: Context, block: TextBlock, top: number, colour: string) {
  const { lines, font, size, lineHeight, baseline } = block
  lines.forEach((line, i) => {
    drawStyledText(ctx, line, centreX, top + (baseline + lineHeight * i) * size, { font, colour })
  })
}

function drawFigures(ctx: Context, figures: readonly CardFigure[], top: number, palette: ShareThemeColors) {
  drawRule(ctx, top, palette)
  const columnWidth = textWidth / figures.length
  const values = figures.map(({ value }) => value)
  const size = fittingFontSize(ctx, values, columnWidth - figuresRow.columnGap, figuresRow.maxSize, displayFont)
  figures.forEach(({ value, label }, i) => {
    const columnCentre = centreX - textWidth / 2 + columnWidth * (i + 0.5)
    const figure = { text: value, y: top + figuresRow.valueBaseline, size }
    const caption = { text: label, y: top + figuresRow.captionBaseline }
    drawFigureWithCaption(ctx, palette, columnCentre, figure, caption)
  })
}
