/*
 * Draws the share card of a finished book: cover, title, author, and optionally stars, a quote and
 * a row of figures. The context is scaled first, so that all later positions are in design units.
 * Text lines, cover width and gap are calculated before anything is painted, because the free
 * space depends on how many lines the title and the quote take. The blocks then follow each other
 * down a running `y`, except for the figures, which stand at the bottom edge.
 */
import { wordsAndSpaces } from '@/utils/texts/wrapWords'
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
  /**
   * Without quotation marks, which are added before the text is wrapped.
   */
  quote: string | null
  /**
   * If this is empty, the line above the row is left out too.
   */
  figures: CardFigure[]
}

export const drawFinishedCard = (model: FinishedCardModel, format: ShareFormat, theme: ShareThemeId, scale: number) =>
  renderShareCard({ format, theme, scale, label: model.label, draw: card => drawContent(card, model) })

const sizesByShape = {
  tall: { cover: 126, title: 42, maxTitleLines: 2, quote: 24, maxQuoteLines: 3 },
  middle: { cover: 92, title: 36, maxTitleLines: 2, quote: 20, maxQuoteLines: 2 },
  short: { cover: 66, title: 30, maxTitleLines: 1, quote: 20, maxQuoteLines: 1 },
}
const minTitleSize = 18
const textWidth = 312
const quoteWidth = 300
/**
 * Must match the height that `drawBookCover` derives from the width, or the title would no longer
 * start one gap below the cover.
 */
const coverRatio = 1.5
const spaceBelowTitle = 6
const authorText = { font: textFont(18), baseline: 14, height: 18 }
const stars = { size: 22, top: 8, height: 30 }
const figuresRow = { height: 61, maxSize: 33, valueBaseline: 38, captionBaseline: 59, columnGap: 6 }
const minGap = 6
const maxGap = 44

async function drawContent({ ctx, u: toPixels, height, palette }: CardDrawContext, model: FinishedCardModel) {
  const { book, rating, figures } = model
  ctx.scale(toPixels(1), toPixels(1))
  ctx.textAlign = 'center'
  const { title, quote, coverWidth, gap } = calculateLayout(ctx, model, height)

  let y = contentTop + gap
  // Without waiting here, the texts would be painted before the cover, and a failure to draw it
  // wouldn't reach the caller.
  await drawBookCover(ctx, book, centreX - coverWidth / 2, y, coverWidth, { rotate: -3, shadow: true, radius: 4 })
  y += coverRatio * coverWidth + gap

  drawTextBlock(ctx, title, y, palette.light)
  y += title.height + spaceBelowTitle

  const authorStyle = { font: authorText.font, colour: palette.accent }
  drawEllipsizedText(ctx, book.author, centreX, y + authorText.baseline, textWidth, authorStyle)
  y += authorText.height

  if (rating !== null) {
    // The row is 4 × 27.5 + 22 = 132 wide, so it starts 66 to the left of the centre.
    drawStarRow(ctx, rating, centreX - starRowWidth(stars.size) / 2, y + stars.top, stars.size, palette.accent)
    y += stars.height
  }

  drawTextBlock(ctx, quote, y + gap, palette.light)
  // Placed from the bottom and not from `y`, so height that the capped gaps don't use ends up
  // above the figures.
  if (figures.length) drawFigures(ctx, figures, contentBottom(height) - figuresRow.height, palette)
}

function calculateLayout(ctx: Context, model: FinishedCardModel, height: number) {
  const sizes = sizesByShape[cardShape(height)]
  const sizeForLongWords = fittingFontSize(ctx, wordsAndSpaces(model.book.title), textWidth, sizes.title, displayFont)
  // The longest word decides the size, but only down to the minimum. A word that is still too wide
  // then is shortened by `fitTextLines`.
  const titleSize = Math.max(minTitleSize, sizeForLongWords)
  const titleStyle = { font: displayFont(titleSize), size: titleSize, lineHeight: 1.05, baseline: 0.85 }
  const title = wrapText(ctx, model.book.title, sizes.maxTitleLines, textWidth, titleStyle)
  const quoteFont = displayFont(sizes.quote, 'italic 500')
  const quoteStyle = { font: quoteFont, size: sizes.quote, lineHeight: 1.2, baseline: 0.95 }
  const quoteText = model.quote ? `“${model.quote}”` : ''
  const quote = wrapText(ctx, quoteText, sizes.maxQuoteLines, quoteWidth, quoteStyle)

  const ratingHeight = model.rating === null ? 0 : stars.height
  // These are the same steps by which `drawContent` moves `y`. A change to one of them has to be
  // made in both places.
  const bookHeight = title.height + spaceBelowTitle + authorText.height + ratingHeight
  const figuresHeight = model.figures.length ? figuresRow.height : 0
  const textHeights = [bookHeight, quote.height, figuresHeight].filter(textHeight => textHeight > 0)
  const gapForCover = (coverWidth: number) => evenGap([coverRatio * coverWidth, ...textHeights], height)

  // Reduce the cover if a long title and a quote would leave too little space between the blocks.
  const gapCount = textHeights.length + 2 // Gaps above, between and below the cover and the texts.
  // One unit of cover width frees 1.5 units of height. With the short sizes, height 360, a
  // one-line title at size 30, stars, a one-line quote and figures, the gap would be 14.5 / 5 =
  // 2.9. The five gaps lack 15.5, so the cover shrinks from 66 to about 55.7, and the gap becomes
  // 6.
  const missingHeight = gapCount * Math.max(0, minGap - gapForCover(sizes.cover))
  const coverWidth = sizes.cover - missingHeight / coverRatio
  return { title, quote, coverWidth, gap: Math.min(maxGap, gapForCover(coverWidth)) }
}

/** Wraps a text to a block. Its line height and first baseline are relative to the font size. */
function wrapText(
  ctx: Context, text: string, maxLines: number, width: number,
  style: { font: string, size: number, lineHeight: number, baseline: number },
) {
  ctx.font = style.font
  const lines = fitTextLines(ctx, text, maxLines, width)
  return { ...style, lines, height: style.lineHeight * style.size * lines.length }
}

function drawTextBlock(ctx: Context, block: ReturnType<typeof wrapText>, top: number, colour: string) {
  const { lines, font, size, lineHeight, baseline } = block
  lines.forEach((line, i) => {
    // At size 42, the baselines of a title are 35.7 and 79.8 below its top, and two lines take
    // 88.2.
    drawStyledText(ctx, line, centreX, top + (baseline + lineHeight * i) * size, { font, colour })
  })
}

function drawFigures(ctx: Context, figures: readonly CardFigure[], top: number, palette: ShareThemeColors) {
  drawRule(ctx, top, palette)
  const columnWidth = textWidth / figures.length
  const values = figures.map(({ value }) => value)
  // All values share one size, set by the widest. Three figures get columns of 104, which leaves
  // 98 for each value.
  const size = fittingFontSize(ctx, values, columnWidth - figuresRow.columnGap, figuresRow.maxSize, displayFont)
  figures.forEach(({ value, label }, i) => {
    const columnCentre = centreX - textWidth / 2 + columnWidth * (i + 0.5)
    const figure = { text: value, y: top + figuresRow.valueBaseline, size }
    drawFigureWithCaption(ctx, palette, columnCentre, figure, { text: label, y: top + figuresRow.captionBaseline })
  })
}
