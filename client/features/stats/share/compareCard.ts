import { hexToRgba, roundedRectPath } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { ellipsizeText, fitTextLines, measureTextWidth, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import type { CompareCard } from '../useStatsCompare'
import { barsBlock, drawStackedCard, left, right, width, type BlockContext, type ShareBlock } from './blocks'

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
) => drawStackedCard({ title: model.title, format, theme, scale }, titleSizes, sheet => {
  const { card, bars } = sizes[sheet.shape]
  const colours = [sheet.palette.accent, hexToRgba(sheet.palette.light, 0.55)]
  const months = model.months?.map(({ label, a, b }) => ({ label, values: [a, b] }))
  return [
    legendBlock(sheet, model.legend, colours),
    cardsBlock(sheet, model.cards, card),
    ...months ? [barsBlock(sheet, months, { size: bars, colours })] : [],
    ...sheet.shape !== 'short' && model.note ? [noteBlock(sheet, model.note)] : [],
  ]
})

function legendBlock({ ctx, palette }: BlockContext, names: readonly string[], colours: readonly string[]): ShareBlock {
  const ink = { font: textFont(15, 600), colour: palette.light }
  return {
    h: 18,
    draw: top => {
      let x = left
      names.forEach((name, i) => {
        ctx.fillStyle = colours[i] ?? palette.accent
        roundedRectPath(ctx, x, top + 3, 13, 13, 3)
        ctx.fill()
        ctx.font = ink.font
        const text = ellipsizeText(ctx, name, i ? right - x - 20 : 132)
        drawStyledText(ctx, text, x + 20, top + 14, ink)
        x += 20 + ctx.measureText(text).width + 20
      })
    },
  }
}

function cardsBlock(
  { ctx, palette, shape, keepFree }: BlockContext, cards: readonly CompareCard[], height: number,
): ShareBlock {
  const size = shape === 'short' ? 22 : 26
  // Make all figures smaller instead of cutting one off, which would change its value.
  const widest = Math.max(...cards.map(({ value, was }) =>
    measureTextWidth(ctx, value, displayFont(size)) + measureTextWidth(ctx, was, textFont(13))))
  const part = Math.min(1, 120 / widest)
  const figure = { font: displayFont(part * size), colour: palette.light }
  const small = { colour: palette.light, alpha: 0.8 }
  return {
    h: 2 * height + 8,
    draw: top => cards.forEach(({ name, value, was, diff }, i) => {
      const [x, y] = [left + i % 2 * 160, top + Math.floor(i / 2) * (height + 8)]
      keepFree(x, y, 152, height)
      ctx.fillStyle = hexToRgba(palette.light, 0.08)
      roundedRectPath(ctx, x, y, 152, height, 8)
      ctx.fill()

      drawStyledText(ctx, name, x + 12, y + 18, { ...small, font: textFont(13, 500) })
      const base = y + 18 + 0.95 * size
      drawStyledText(ctx, value, x + 12, base, figure)
      const figureWidth = measureTextWidth(ctx, value, figure.font)
      drawStyledText(ctx, was, x + 12 + figureWidth + 8, base, { ...small, font: textFont(part * 13) })
      if (shape !== 'short') {
        drawStyledText(ctx, diff, x + 12, y + height - 10, { font: textFont(13, 600), colour: palette.accent })
      }
    }),
  }
}

/** Writes the note in one line, or in two lines of smaller text. */
function noteBlock({ ctx, palette }: BlockContext, note: string): ShareBlock {
  const size = measureTextWidth(ctx, note, textFont(16)) > width ? 14 : 16
  const font = textFont(size)
  ctx.font = font
  const lines = fitTextLines(ctx, note, 2, width)
  return {
    h: 20 + 17 * (lines.length - 1),
    draw: top => lines.forEach((line, i) => {
      drawStyledText(ctx, line, left, top + 15 + 17 * i, { font, colour: palette.light })
    }),
  }
}
