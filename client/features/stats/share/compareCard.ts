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
  months: { label: string, a: number, b: number }[] | null
  /** Sentence about the largest difference. */
  note: string
}

const titleSizes = { tall: 46, middle: 40, short: 32 }
const sizes = {
  tall: { card: 76, bars: 120 },
  middle: { card: 76, bars: 60 },
  short: { card: 62, bars: 40 },
}

export const drawCompareStatsCard = (
  model: CompareShareModel, format: ShareFormat, theme: ShareThemeId, scale: number,
) => drawStackedCard({ title: model.title, format, theme, scale }, titleSizes, context => {
  const { card, bars } = sizes[context.shape]
  const colours = [context.palette.accent, hexToRgba(context.palette.light, 0.55)]
  const months = model.months?.map(({ label, a, b }) => ({ label, values: [a, b] }))
  const blocks = [legendBlock(context, model.legend, colours), cardsBlock(context, model.cards, card)]
  if (months) blocks.push(barsBlock(context, months, { chartHeight: bars, colours }))
  if (model.note && context.shape !== 'short') blocks.push(noteBlock(context, model.note))
  return blocks
})

function legendBlock({ ctx, palette }: BlockContext, names: readonly string[], colours: readonly string[]): ShareBlock {
  const style = { font: textFont(15, 600), colour: palette.light }
  const firstNameWidth = 132
  return {
    height: 18,
    draw: top => {
      let x = contentLeft
      names.forEach((name, index) => {
        ctx.fillStyle = colours[index] ?? palette.accent
        roundedRectPath(ctx, x, top + 3, 13, 13, 3)
        ctx.fill()

        const textLeft = x + 20
        const maxTextWidth = index === 0 ? firstNameWidth : contentRight - textLeft
        ctx.font = style.font
        const text = ellipsizeText(ctx, name, maxTextWidth)
        drawStyledText(ctx, text, textLeft, top + 14, style)
        x = textLeft + ctx.measureText(text).width + 20
      })
    },
  }
}

function cardsBlock(
  { ctx, palette, shape, keepFree }: BlockContext, cards: readonly CompareCard[], height: number,
): ShareBlock {
  const [cardWidth, gap] = [152, 8]
  const figureSize = shape === 'short' ? 22 : 26
  // Make all figures smaller instead of cutting one off, which would change its value.
  const widestText = Math.max(...cards.map(({ value, was }) =>
    measureTextWidth(ctx, value, displayFont(figureSize)) + measureTextWidth(ctx, was, textFont(13))))
  const scale = Math.min(1, 120 / widestText)
  const figureStyle = { font: displayFont(scale * figureSize), colour: palette.light }
  const smallStyle = { colour: palette.light, alpha: 0.8 }

  function drawCard({ name, value, was, diff }: CompareCard, x: number, y: number) {
    keepFree(x, y, cardWidth, height)
    ctx.fillStyle = hexToRgba(palette.light, 0.08)
    roundedRectPath(ctx, x, y, cardWidth, height, 8)
    ctx.fill()

    const textLeft = x + 12
    drawStyledText(ctx, name, textLeft, y + 18, { ...smallStyle, font: textFont(13, 500) })
    const baseline = y + 18 + 0.95 * figureSize
    drawStyledText(ctx, value, textLeft, baseline, figureStyle)
    const figureWidth = measureTextWidth(ctx, value, figureStyle.font)
    drawStyledText(ctx, was, textLeft + figureWidth + 8, baseline, { ...smallStyle, font: textFont(scale * 13) })
    if (shape === 'short') return
    drawStyledText(ctx, diff, textLeft, y + height - 10, { font: textFont(13, 600), colour: palette.accent })
  }

  return {
    height: 2 * height + gap,
    draw: top => cards.forEach((card, index) => {
      const [column, row] = [index % 2, Math.floor(index / 2)]
      drawCard(card, contentLeft + column * (cardWidth + gap), top + row * (height + gap))
    }),
  }
}

/** Writes the note in one line, or in two lines of smaller text. */
function noteBlock({ ctx, palette }: BlockContext, note: string): ShareBlock {
  const size = measureTextWidth(ctx, note, textFont(16)) > contentWidth ? 14 : 16
  const font = textFont(size)
  ctx.font = font
  const lines = fitTextLines(ctx, note, 2, contentWidth)
  return {
    height: 20 + 17 * (lines.length - 1),
    draw: top => lines.forEach((line, row) => {
      drawStyledText(ctx, line, contentLeft, top + 15 + 17 * row, { font, colour: palette.light })
    }),
  }
}
