import type { Colour } from '@contract/records'
import { fillDisc, hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { balanceTextLines, ellipsizeText, measureTextWidth, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeColors, ShareThemeId } from '@/components/share/engine/themes'

// Sizes are in design units. Every picture is 360 units wide.
export const contentLeft = 24
export const contentWidth = 312
export const contentRight = contentLeft + contentWidth

/** Part of a picture. Its height must be known before drawing, to place the other parts. */
export interface ShareBlock {
  height: number
  draw: (top: number) => void | Promise<void>
}

export interface Figure {
  value: string
  label: string
}

/** Row about a book with its cover, or about a person with their initials. */
export interface DetailRow {
  cover?: ShareCoverBook
  initials?: string
  title: string
  /** Start of the line below the title. It is shortened if the line is too long. */
  name: string
  rest: string
}

export interface Bar {
  label: string
  values: number[]
  top?: string
}

/** Canvas, colours and size for the blocks of a picture. */
export interface BlockContext extends Pick<CardDrawContext, 'ctx' | 'palette' | 'height' | 'keepFree'> {
  shape: ReturnType<typeof cardShape>
}

interface Card {
  label?: string
  title: string
  format: ShareFormat
  theme: ShareThemeId
  scale: number
}

/** Draws a picture with a title and blocks below it. */
export const drawStackedCard = (
  { title, ...card }: Card, titleSizes: Record<BlockContext['shape'], number>,
  buildBlocks: (context: BlockContext) => ShareBlock[],
) => renderShareCard({
  ...card,
  draw: async ({ ctx, u, height, palette, keepFree }) => {
    ctx.scale(u(1), u(1))
    const context = { ctx, palette, height, shape: cardShape(height), keepFree }
    const blocks = buildBlocks(context)
    const titleBlock = fittingTitle(context, title, titleSizes[context.shape], blocks)
    await stackBlocks(height, [titleBlock, ...blocks])
  },
})

const contentArea = (height: number) => {
  const top = height >= 600 ? 70 : 62
  return { top, availableHeight: height - 20 - top }
}
const [minGap, maxGap] = [8, 60]

/** Returns the top of each block. Spare height widens the gaps, then the margins above and below. */
export function blockOffsets(height: number, blockHeights: readonly number[]): number[] {
  const { top, availableHeight } = contentArea(height)
  const spareHeight = availableHeight - blockHeights.reduce((sum, blockHeight) => sum + blockHeight, 0)
  const gapCount = blockHeights.length - 1
  const gap = gapCount ? Math.min(maxGap, Math.max(minGap, spareHeight / gapCount)) : 0
  let y = top + Math.max(0, spareHeight - gap * gapCount) / 2
  return blockHeights.map(blockHeight => {
    const offset = y
    y += blockHeight + gap
    return offset
  })
}

async function stackBlocks(height: number, blocks: readonly ShareBlock[]) {
  const offsets = blockOffsets(height, blocks.map(block => block.height))
  for (const [index, block] of blocks.entries()) await block.draw(offsets[index] ?? 0)
}

/** Returns the title in the largest size at which it fits the width, and the other blocks fit below it. */
function fittingTitle(context: BlockContext, text: string, maxSize: number, others: readonly ShareBlock[]): ShareBlock {
  const minSize = 18
  const otherHeight = others.reduce((sum, block) => sum + block.height + minGap, 0)
  const maxTitleHeight = contentArea(context.height).availableHeight - otherHeight
  for (let size = maxSize; ; size--) {
    const { block, fitsWidth } = titleOfSize(context, text, size)
    const fits = fitsWidth && block.height <= maxTitleHeight
    if (fits || size <= minSize) return block
  }
}

function titleOfSize({ ctx, palette }: BlockContext, text: string, size: number) {
  const font = displayFont(size)
  ctx.font = font
  const lines = balanceTextLines(ctx, text, contentWidth)
  const block: ShareBlock = {
    height: 1.05 * size * lines.length,
    draw: top => lines.forEach((line, row) => {
      drawStyledText(ctx, line, contentLeft, top + (0.82 + 1.05 * row) * size, { font, colour: palette.light })
    }),
  }
  return { block, fitsWidth: lines.every(line => ctx.measureText(line).width <= contentWidth) }
}

/** Returns a row of figures across the full width. They are drawn smaller if they wouldn't fit. */
export function figuresBlock({ ctx, palette }: BlockContext, figures: readonly Figure[], size: number): ShareBlock {
  const labelSize = 16
  const figureWidths = figures.map(({ value, label }) =>
    Math.max(measureTextWidth(ctx, value, displayFont(size)), measureTextWidth(ctx, label, textFont(labelSize))))
  const totalWidth = figureWidths.reduce((sum, figureWidth) => sum + figureWidth, 0)
  const gapCount = Math.max(1, figures.length - 1)
  const scale = Math.min(1, (contentWidth - 12 * gapCount) / totalWidth)
  const gap = (contentWidth - scale * totalWidth) / gapCount

  return {
    height: size + 20,
    draw: top => {
      let x = contentLeft
      figures.forEach(({ value, label }, index) => {
        drawStyledText(ctx, value, x, top + 0.8 * size, { font: displayFont(scale * size), colour: palette.light })
        drawStyledText(ctx, label, x, top + size + 16, { font: textFont(scale * labelSize), colour: palette.light })
        x += scale * (figureWidths[index] ?? 0) + gap
      })
    },
  }
}

export function detailBlock({ ctx, palette }: BlockContext, row: DetailRow, size: number, hasRule = true): ShareBlock {
  const rowHeight = row.cover ? 1.5 * size : size
  const ruleHeight = hasRule ? 12 : 0
  return {
    height: rowHeight + ruleHeight,
    draw: async top => {
      if (hasRule) {
        ctx.fillStyle = hexToRgba(palette.accent, 0.3)
        ctx.fillRect(contentLeft, top, contentWidth, 1.5)
      }
      const middle = top + ruleHeight + rowHeight / 2
      if (row.cover) await drawBookCover(ctx, row.cover, contentLeft, top + ruleHeight, size, { radius: 4 })
      else drawInitials(ctx, row.initials ?? '', contentLeft + size / 2, middle, size, palette)

      const textLeft = contentLeft + size + 16
      const textWidth = contentRight - textLeft
      drawEllipsizedText(ctx, row.title, textLeft, middle - 3, textWidth, {
        font: textFont(16, 600), colour: palette.light,
      })
      const style = { font: textFont(16), colour: palette.light }
      const name = ellipsizeText(ctx, row.name, textWidth - measureTextWidth(ctx, row.rest, style.font))
      drawStyledText(ctx, name, textLeft, middle + 18, style)
      drawStyledText(ctx, row.rest, textLeft + measureTextWidth(ctx, name, style.font), middle + 18, style)
    },
  }
}

function drawInitials(ctx: Context, text: string, x: number, y: number, size: number, palette: ShareThemeColors) {
  fillDisc(ctx, x, y, size / 2, palette.accent)
  ctx.textAlign = 'center'
  drawStyledText(ctx, text, x, y + 0.13 * size, { font: textFont(0.38 * size, 600), colour: palette.from })
  ctx.textAlign = 'left'
}

const barGap = 3

interface BarsOptions {
  /** Height of the largest bar. */
  chartHeight: number
  /** Colour of each value in a group. */
  colours?: readonly string[]
  highlightedIndex?: number
}

/** Returns the widths of a slot, which has one label, of a bar, and of all bars in a slot. */
function barWidths(bars: readonly Bar[]) {
  const slotWidth = contentWidth / bars.length
  const barsPerSlot = bars[0]?.values.length ?? 1
  const maxBarWidth = barsPerSlot > 1 ? 10 : 34
  const barWidth = Math.min(maxBarWidth, (slotWidth - 6) / barsPerSlot - (barsPerSlot - 1) * 2)
  return { slotWidth, barWidth, groupWidth: barsPerSlot * barWidth + (barsPerSlot - 1) * barGap }
}

export function barsBlock(
  { ctx, palette, keepFree }: BlockContext, bars: readonly Bar[],
  { chartHeight, colours = [], highlightedIndex }: BarsOptions,
): ShareBlock {
  const topTextHeight = bars.some(({ top }) => top) ? 18 : 0
  const largestValue = Math.max(1, ...bars.flatMap(({ values }) => values))
  const { slotWidth, barWidth, groupWidth } = barWidths(bars)

  return {
    height: topTextHeight + chartHeight + 20,
    draw: top => {
      const baseline = top + topTextHeight + chartHeight
      keepFree(contentLeft, baseline - chartHeight, contentWidth, chartHeight)
      ctx.textAlign = 'center'
      bars.forEach(({ label, values, top: topText }, index) => {
        const centre = contentLeft + slotWidth * (index + 0.5)
        values.forEach((value, valueIndex) => {
          const x = centre - groupWidth / 2 + valueIndex * (barWidth + barGap)
          const colour = index === highlightedIndex ? palette.light : colours[valueIndex] ?? palette.accent
          const barHeight = value ? Math.max(2, value / largestValue * chartHeight) : 0
          drawBar(ctx, x, baseline, barWidth, barHeight, colour, palette.light)
        })
        const textBottom = baseline - Math.max(...values) / largestValue * chartHeight - 6
        if (topText) drawStyledText(ctx, topText, centre, textBottom, {
          font: textFont(14, 600), colour: palette.light,
        })
        drawStyledText(ctx, label, centre, baseline + 16, {
          font: textFont(13, 500), colour: palette.light, alpha: 0.8,
        })
      })
      ctx.textAlign = 'left'
    },
  }
}

/** Draws a bar, or a thin line if its height is zero. */
function drawBar(
  ctx: Context, x: number, baseline: number, barWidth: number, height: number, colour: string, lineColour: Colour,
) {
  if (height > 0) {
    const radius = Math.min(3, barWidth / 2, height / 2)
    ctx.fillStyle = colour
    roundedRectPath(ctx, x, baseline - height, barWidth, height, radius)
    ctx.fill()
  } else {
    ctx.fillStyle = hexToRgba(lineColour, 0.25)
    ctx.fillRect(x, baseline - 1.5, barWidth, 1.5)
  }
}
