/*
 * Draws the share picture that compares two sides, with a legend, a grid of cards, an optional
 * chart by month and a note. The legend and the chart get the same colours in the same order, so
 * the legend also explains the bars. Text sizes are settled while the blocks are built, because
 * the shared layout needs their heights before anything is drawn. Short pictures save height by
 * leaving out the note and the difference on each card.
 */
import { hexToRgba, roundedRectPath } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { ellipsizeText, fitTextLines, measureTextWidth, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import type { CompareCard } from '../useStatsCompare'
import { barsBlock, drawStackedCard, contentLeft, contentRight, contentWidth, type BlockContext, type ShareBlock } from './blocks'

export interface CompareShareModel {
  title: string
  /** Names of the two sides. */
  legend: [string, string]
  cards: CompareCard[]
  /**
   * If this is null, the picture has no chart.
   */
  months: { label: string, a: number, b: number }[] | null
  /** Sentence about the largest difference. */
  note: string
}

const titleSizes = { tall: 46, middle: 40, short: 32 }
const sizes = {
  tall: { cardHeight: 76, chartHeight: 120, figureSize: 26 },
  middle: { cardHeight: 76, chartHeight: 60, figureSize: 26 },
  short: { cardHeight: 62, chartHeight: 40, figureSize: 22 },
}

export const drawCompareStatsCard = (
  model: CompareShareModel, format: ShareFormat, theme: ShareThemeId, scale: number,
) => drawStackedCard({ title: model.title, format, theme, scale }, titleSizes, context => {
  const { cardHeight, chartHeight } = sizes[context.shape]
  // The order matters: the first colour belongs to the first name in the legend and to `a`, the
  // second to the second name and to `b`.
  const colours = [context.palette.accent, hexToRgba(context.palette.light, 0.55)]
  const months = model.months?.map(({ label, a, b }) => ({ label, values: [a, b] }))
  const blocks = [legendBlock(context, model.legend, colours), cardsBlock(context, model.cards, cardHeight)]
  if (months) blocks.push(barsBlock(context, months, { chartHeight, colours }))
  // An empty note is left out as well, since it would still take up a line and a gap.
  if (model.note && context.shape !== 'short') blocks.push(noteBlock(context, model.note))
  return blocks
})

function legendBlock({ ctx, palette }: BlockContext, names: readonly string[], colours: readonly string[]): ShareBlock {
  const style = { font: textFont(15, 600), colour: palette.light }
  // The limit on the first name keeps room for the second. The first text starts at 44 and ends at
  // 176 at the latest, so the second square starts at 196 or before, and its text has at least 120
  // units.
  const [squareSize, gapBetweenNames, maxFirstNameWidth] = [13, 20, 132]
  return {
    height: 18,
    draw: top => {
      let squareLeft = contentLeft
      names.forEach((name, index) => {
        ctx.fillStyle = colours[index] ?? palette.accent
        roundedRectPath(ctx, squareLeft, top + 3, squareSize, squareSize, 3)
        ctx.fill()

        const textLeft = squareLeft + squareSize + 7
        const maxTextWidth = index === 0 ? maxFirstNameWidth : contentRight - textLeft
        // Needed before the name is shortened and measured, as `measureText` uses the current
        // font. The measured width decides where the next square goes.
        ctx.font = style.font
        const text = ellipsizeText(ctx, name, maxTextWidth)
        drawStyledText(ctx, text, textLeft, top + 14, style)
        squareLeft = textLeft + ctx.measureText(text).width + gapBetweenNames
      })
    },
  }
}

/**
 * Two columns of 152 and a gap of 8 fill the width of 312. The height is that of two rows,
 * whatever the number of cards, so there is room for four. A fifth card would be drawn below the
 * reserved space.
 */
function cardsBlock(context: BlockContext, cards: readonly CompareCard[], height: number): ShareBlock {
  const [width, gap] = [152, 8]
  const figureScale = fittingFigureScale(context, cards)
  return {
    height: 2 * height + gap,
    draw: top => cards.forEach((card, index) => {
      const [column, row] = [index % 2, Math.floor(index / 2)]
      const x = contentLeft + column * (width + gap)
      const y = top + row * (height + gap)
      drawCard(context, card, { x, y, width, height }, figureScale)
    }),
  }
}

const smallFigureSize = 13

/** Returns one scale for the figures of all cards. Cutting off a single figure would change its value. */
function fittingFigureScale({ ctx, shape }: BlockContext, cards: readonly CompareCard[]): number {
  // Of the 152 units of a card, 12 go to the left padding and 8 to the space between the two
  // figures. A limit of 120 then leaves 12 on the right.
  const maxFiguresWidth = 120
  const figureFont = displayFont(sizes[shape].figureSize)
  const figuresWidths = cards.map(({ value, was: otherValue }) =>
    measureTextWidth(ctx, value, figureFont) + measureTextWidth(ctx, otherValue, textFont(smallFigureSize)))
  // The widest pair sets the scale for all cards: if it measures 150, each figure is drawn at 0.8
  // of its size. Narrow figures are never enlarged.
  return Math.min(1, maxFiguresWidth / Math.max(...figuresWidths))
}

function drawCard(
  { ctx, palette, shape, keepFree }: BlockContext, { name, value, was: otherValue, diff: difference }: CompareCard,
  { x, y, width, height }: { x: number, y: number, width: number, height: number }, figureScale: number,
) {
  keepFree(x, y, width, height)
  ctx.fillStyle = hexToRgba(palette.light, 0.08)
  roundedRectPath(ctx, x, y, width, height, 8)
  ctx.fill()

  const { figureSize } = sizes[shape]
  const textLeft = x + 12
  const nameBaseline = y + 18
  // Uses the unscaled size, so the figures keep their baseline when they shrink. At size 26, it is
  // 42.7 below the top of the card.
  const figureBaseline = nameBaseline + 0.95 * figureSize
  const smallStyle = { colour: palette.light, alpha: 0.8 }
  drawStyledText(ctx, name, textLeft, nameBaseline, { ...smallStyle, font: textFont(13, 500) })

  const valueStyle = { font: displayFont(figureScale * figureSize), colour: palette.light }
  drawStyledText(ctx, value, textLeft, figureBaseline, valueStyle)
  const otherValueLeft = textLeft + measureTextWidth(ctx, value, valueStyle.font) + 8
  const otherValueStyle = { ...smallStyle, font: textFont(figureScale * smallFigureSize) }
  drawStyledText(ctx, otherValue, otherValueLeft, figureBaseline, otherValueStyle)

  // A short card is only 62 high and has its figures at about 39, which leaves little room for
  // another line.
  if (shape === 'short') return
  drawStyledText(ctx, difference, textLeft, y + height - 10, { font: textFont(13, 600), colour: palette.accent })
}

/** Writes the note in one line, or in two lines of smaller text. */
function noteBlock({ ctx, palette }: BlockContext, note: string): ShareBlock {
  const isOneLine = measureTextWidth(ctx, note, textFont(16)) <= contentWidth
  const font = textFont(isOneLine ? 16 : 14)
  const lineHeight = 17
  ctx.font = font
  // A note that is slightly too wide at size 16 can still fit on one line at 14. The height
  // therefore follows the actual number of lines: 20 for one, 37 for two.
  const lines = fitTextLines(ctx, note, 2, contentWidth)
  return {
    height: 20 + lineHeight * (lines.length - 1),
    draw: top => lines.forEach((line, row) => {
      drawStyledText(ctx, line, contentLeft, top + 15 + lineHeight * row, { font, colour: palette.light })
    }),
  }
}
