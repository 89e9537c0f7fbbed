/*
 * Lays out a share picture as a vertical stack of blocks and draws it. `drawStackedCard` scales
 * the canvas, lets the caller build its blocks, fits the title into the height that they leave,
 * and then draws the stack from top to bottom. Heights must be final before drawing starts, so the
 * builders measure their text up front and return a `draw` closure that only needs to know its
 * top. The blocks share one canvas context, so they draw one after another, and code that centres
 * text sets the alignment back to left.
 */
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
/**
 * Keeps the margins equal: 24 + 312 leaves 24 of the 360 units on the right.
 */
export const contentWidth = 312
export const contentRight = contentLeft + contentWidth

/** Part of a picture. Its height must be known before drawing, to place the other parts. */
export interface ShareBlock {
  /**
   * `blockOffsets` reserves exactly this much, so anything drawn lower runs into the gap or the
   * next block.
   */
  height: number
  draw: (top: number) => void | Promise<void>
}

export interface Figure {
  value: string
  label: string
}

/** Row about a book with its cover, or about a person with their initials. */
export interface DetailRow {
  /**
   * Takes precedence over `initials`, and makes the image 1.5 times as high as it is wide.
   */
  cover?: ShareCoverBook
  initials?: string
  title: string
  /** Line below the title. If it is too long, the name is shortened, but not its suffix. */
  name: string
  /**
   * Drawn directly against the name, so a space or separator between them must be part of this
   * text.
   */
  nameSuffix: string
}

/** Place of a chart with one label and a bar for each value. */
export interface ChartSlot {
  label: string
  /**
   * Each slot needs as many values as the first one, because the bar widths are derived from that
   * slot.
   */
  values: number[]
  /** Text above the bar. */
  valueText?: string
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

/**
 * `titleSizes` holds the largest title size for each shape; a long title comes out smaller.
 * `buildBlocks` returns the blocks below the title, in order from top to bottom.
 */
export const drawStackedCard = (
  { title, ...card }: Card, titleSizes: Record<BlockContext['shape'], number>,
  buildBlocks: (context: BlockContext) => ShareBlock[],
) => renderShareCard({
  ...card,
  draw: async ({ ctx, u: toPixels, height, palette, keepFree }) => {
    // From here on, the blocks can use design units, whatever the size of the output in pixels.
    ctx.scale(toPixels(1), toPixels(1))
    const context = { ctx, palette, height, shape: cardShape(height), keepFree }
    // These come before the title, because its size depends on the height that they leave.
    const otherBlocks = buildBlocks(context)
    const blocks = [fittingTitle(context, title, titleSizes[context.shape], otherBlocks), ...otherBlocks]
    const offsets = blockOffsets(height, blocks.map(block => block.height))
    // Drawing a cover is asynchronous, and the font, fill and alignment of the context are shared.
    // Without the `await`, a later block could change them halfway through an earlier one.
    for (const [index, block] of blocks.entries()) await block.draw(offsets[index] ?? 0)
  },
})

/**
 * A height of 640 leaves 550 units from 70 down, and a height of 360 leaves 278 units from 62
 * down.
 */
const contentArea = (height: number) => {
  const top = cardShape(height) === 'tall' ? 70 : 62
  const bottomMargin = 20
  return { top, availableHeight: height - bottomMargin - top }
}
const [minGap, maxGap] = [8, 60]

/** Returns the top of each block. Spare height widens the gaps, then the margins above and below. */
export function blockOffsets(height: number, blockHeights: readonly number[]): number[] {
  const { top, availableHeight } = contentArea(height)
  // Negative if the blocks are higher than the area. The gaps then stay at 8 and the stack starts
  // at the top margin, so it runs past the bottom margin: two blocks of 150 in a height of 360 end
  // at 370.
  const spareHeight = availableHeight - blockHeights.reduce((sum, blockHeight) => sum + blockHeight, 0)
  const gapCount = blockHeights.length - 1
  // A single block has no gaps, and the 0 avoids a division by zero. 60 spare units over two gaps
  // give 30 each. 450 spare units for one gap are cut to 60, and the other 390 are split evenly
  // above and below the stack.
  const gap = gapCount ? Math.min(maxGap, Math.max(minGap, spareHeight / gapCount)) : 0
  let y = top + Math.max(0, spareHeight - gap * gapCount) / 2
  return blockHeights.map(blockHeight => {
    const offset = y
    y += blockHeight + gap
    return offset
  })
}

/** Returns the title in the largest size at which it fits the width, and the other blocks fit below it. */
function fittingTitle(
  context: BlockContext, text: string, maxFontSize: number, otherBlocks: readonly ShareBlock[],
): ShareBlock {
  const minFontSize = 18
  // Counts one gap for each of these blocks, since the title comes on top of them. The smallest
  // gap is used, so the title may take up the height that would otherwise widen the gaps.
  const otherHeight = otherBlocks.reduce((sum, block) => sum + block.height + minGap, 0)
  const maxTitleHeight = contentArea(context.height).availableHeight - otherHeight
  // Breaks the text into lines again at each size, one unit smaller each time. The loop ends at
  // the minimum size even if the title still doesn't fit, so a very long title can make the stack
  // too high.
  for (let fontSize = maxFontSize; ; fontSize--) {
    const { block, fitsWidth } = titleOfSize(context, text, fontSize)
    const fits = fitsWidth && block.height <= maxTitleHeight
    if (fits || fontSize <= minFontSize) return block
  }
}

function titleOfSize({ ctx, palette }: BlockContext, text: string, fontSize: number) {
  const font = displayFont(fontSize)
  const lineHeight = 1.05 * fontSize
  // `measureText` uses the current font of the context, so this must be set before the lines are
  // measured.
  ctx.font = font
  const lines = balanceTextLines(ctx, text, contentWidth)
  const block: ShareBlock = {
    height: lineHeight * lines.length,
    draw: top => lines.forEach((line, row) => {
      // Text is positioned by its baseline, not its top. At size 40, the baselines are 32.8 and
      // 74.8 below the top of the block.
      const baseline = top + 0.82 * fontSize + lineHeight * row
      drawStyledText(ctx, line, contentLeft, baseline, { font, colour: palette.light })
    }),
  }
  return { block, fitsWidth: lines.every(line => ctx.measureText(line).width <= contentWidth) }
}

/** Returns a row of figures across the full width. They are drawn smaller if they wouldn't fit. */
export function figuresBlock(
  { ctx, palette }: BlockContext, figures: readonly Figure[], valueSize: number,
): ShareBlock {
  const labelSize = 16
  const figureWidths = figures.map(({ value, label }) =>
    Math.max(measureTextWidth(ctx, value, displayFont(valueSize)), measureTextWidth(ctx, label, textFont(labelSize))))
  const totalWidth = figureWidths.reduce((sum, figureWidth) => sum + figureWidth, 0)
  // At least 1, so that a single figure doesn't cause a division by zero. It then stands at the
  // left edge.
  const gapCount = Math.max(1, figures.length - 1)
  const minFigureGap = 12
  // Shrinks values and labels alike, to keep at least 12 units between figures. Four figures of
  // 330 units in total get a scale of 276 / 330, about 0.84, and gaps of exactly 12. With a total
  // of 240, the scale stays 1 and the gaps are 24.
  const scale = Math.min(1, (contentWidth - minFigureGap * gapCount) / totalWidth)
  const gap = (contentWidth - scale * totalWidth) / gapCount
  const valueStyle = { font: displayFont(scale * valueSize), colour: palette.light }
  const labelStyle = { font: textFont(scale * labelSize), colour: palette.light }

  return {
    height: valueSize + 20,
    draw: top => {
      let x = contentLeft
      figures.forEach(({ value, label }, index) => {
        // The baselines use the unscaled size, so shrinking the text changes neither the rows nor
        // the height of the block.
        drawStyledText(ctx, value, x, top + 0.8 * valueSize, valueStyle)
        drawStyledText(ctx, label, x, top + valueSize + 16, labelStyle)
        x += scale * (figureWidths[index] ?? 0) + gap
      })
    },
  }
}

export function detailBlock(
  { ctx, palette }: BlockContext, row: DetailRow, imageWidth: number, hasRule = true,
): ShareBlock {
  const imageHeight = row.cover ? 1.5 * imageWidth : imageWidth
  // The rule takes its space at the top of the block: with a cover 30 wide, the height is 12 + 45
  // = 57.
  const ruleHeight = hasRule ? 12 : 0
  return {
    height: ruleHeight + imageHeight,
    draw: async top => {
      if (hasRule) {
        ctx.fillStyle = hexToRgba(palette.accent, 0.3)
        ctx.fillRect(contentLeft, top, contentWidth, 1.5)
      }
      const imageTop = top + ruleHeight
      // The two lines of text are placed around the middle of the image, so they stay centred
      // beside a cover or a disc of any size.
      const middle = imageTop + imageHeight / 2
      if (row.cover) await drawBookCover(ctx, row.cover, contentLeft, imageTop, imageWidth, { radius: 4 })
      else drawInitials(ctx, row.initials ?? '', contentLeft + imageWidth / 2, middle, imageWidth, palette)
      drawDetailText(ctx, row, contentLeft + imageWidth + 16, middle, palette.light)
    },
  }
}

function drawDetailText(
  ctx: Context, { title, name, nameSuffix }: DetailRow, left: number, middle: number, colour: string,
) {
  const maxWidth = contentRight - left
  drawEllipsizedText(ctx, title, left, middle - 3, maxWidth, { font: textFont(16, 600), colour })

  const nameStyle = { font: textFont(16), colour }
  const nameBaseline = middle + 18
  // The width of the suffix is set aside before the name is shortened. Beside a cover 30 wide
  // there are 266 units for text, so a suffix of 60 leaves 206 for the name.
  const suffixWidth = measureTextWidth(ctx, nameSuffix, nameStyle.font)
  const shownName = ellipsizeText(ctx, name, maxWidth - suffixWidth)
  drawStyledText(ctx, shownName, left, nameBaseline, nameStyle)
  // Uses the shortened name, so that the suffix follows the text that is really shown.
  const suffixLeft = left + measureTextWidth(ctx, shownName, nameStyle.font)
  drawStyledText(ctx, nameSuffix, suffixLeft, nameBaseline, nameStyle)
}

function drawInitials(ctx: Context, text: string, x: number, y: number, discSize: number, palette: ShareThemeColors) {
  fillDisc(ctx, x, y, discSize / 2, palette.accent)
  ctx.textAlign = 'center'
  drawStyledText(ctx, text, x, y + 0.13 * discSize, { font: textFont(0.38 * discSize, 600), colour: palette.from })
  // The text of the row is drawn next and is placed by its left edge. If the alignment stayed
  // centred, that text would shift over the disc.
  ctx.textAlign = 'left'
}

const barGap = 3

interface BarsOptions {
  /** Height of the largest bar. */
  chartHeight: number
  /** Colour of each value in a group. */
  colours?: readonly string[]
  /**
   * Index of a slot, not of a value: all bars in that slot get the light colour instead of their
   * own.
   */
  highlightedIndex?: number
}

/** Returns the widths of a slot, which has one label, of a bar, and of all bars in a slot. */
function barWidths(slots: readonly ChartSlot[]) {
  const slotWidth = contentWidth / slots.length
  // The first slot stands for all of them. Without slots, 1 keeps the division below valid.
  const barsPerSlot = slots[0]?.values.length ?? 1
  const maxBarWidth = barsPerSlot > 1 ? 10 : 34
  const slotPadding = 6
  const gapsInSlot = barsPerSlot - 1
  const spaceForGaps = 2 * gapsInSlot
  // Twelve slots are 26 wide. With two values each, a bar is (26 - 6) / 2 - 2 = 8 wide and a group
  // 2 * 8 + 3 = 19. With one value each, a bar is 20 wide. The maximum only matters when there are
  // few slots.
  const barWidth = Math.min(maxBarWidth, (slotWidth - slotPadding) / barsPerSlot - spaceForGaps)
  return { slotWidth, barWidth, groupWidth: barsPerSlot * barWidth + gapsInSlot * barGap }
}

export function barsBlock(
  { ctx, palette: { accent, light }, keepFree }: BlockContext, slots: readonly ChartSlot[],
  { chartHeight, colours = [], highlightedIndex }: BarsOptions,
): ShareBlock {
  // One slot with a text is enough to reserve this space, because all slots share the same chart
  // top.
  const valueTextHeight = slots.some(({ valueText }) => valueText) ? 18 : 0
  const labelHeight = 20
  // All slots and colours share this scale, so their bars can be compared. The minimum of 1
  // prevents a division by zero when each value is 0.
  const largestValue = Math.max(1, ...slots.flatMap(({ values }) => values))
  const heightOf = (value: number) => value / largestValue * chartHeight
  const { slotWidth, barWidth, groupWidth } = barWidths(slots)

  return {
    height: valueTextHeight + chartHeight + labelHeight,
    draw: top => {
      const chartTop = top + valueTextHeight
      const chartBottom = chartTop + chartHeight
      // This can't be done while the block is being built, because the position of the chart is
      // only known here.
      keepFree(contentLeft, chartTop, contentWidth, chartHeight)
      ctx.textAlign = 'center'
      slots.forEach(({ label, values, valueText }, index) => {
        const slotCentre = contentLeft + slotWidth * (index + 0.5)
        values.forEach((value, valueIndex) => {
          const barLeft = slotCentre - groupWidth / 2 + valueIndex * (barWidth + barGap)
          // A small value keeps a visible bar of 2 units. Only a real 0 gets height 0, which
          // `drawBar` shows as a thin line.
          const barHeight = value ? Math.max(2, heightOf(value)) : 0
          const colour = index === highlightedIndex ? light : colours[valueIndex] ?? accent
          drawBar(ctx, barLeft, chartBottom, barWidth, barHeight, colour, light)
        })
        // The text stands 6 units above the highest bar of its own slot, not at the top of the
        // chart.
        const valueBaseline = chartBottom - heightOf(Math.max(...values)) - 6
        const valueStyle = { font: textFont(14, 600), colour: light }
        if (valueText) drawStyledText(ctx, valueText, slotCentre, valueBaseline, valueStyle)
        const labelStyle = { font: textFont(13, 500), colour: light, alpha: 0.8 }
        drawStyledText(ctx, label, slotCentre, chartBottom + 16, labelStyle)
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
    // A radius of more than half a side would make the corners overlap. A bar of 2 units high gets
    // a radius of 1.
    const radius = Math.min(3, barWidth / 2, height / 2)
    ctx.fillStyle = colour
    roundedRectPath(ctx, x, baseline - height, barWidth, height, radius)
    ctx.fill()
  } else {
    const lineWidth = 1.5
    ctx.fillStyle = hexToRgba(lineColour, 0.25)
    ctx.fillRect(x, baseline - lineWidth, barWidth, lineWidth)
  }
}
