import type { Colour } from '@contract/records'
import { fillDisc, hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { balanceTextLines, ellipsizeText, measureTextWidth, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeColors, ShareThemeId } from '@/components/share/engine/themes'

// Sizes are in units of which every picture is 360 wide.
export const left = 24
export const width = 312
export const right = left + width

/** Part of a picture, with a height that is known before drawing. */
export interface ShareBlock {
  h: number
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
  { title, ...card }: Card, titleSizes: Record<BlockContext['shape'], number>, blocksOf: (sheet: BlockContext) => ShareBlock[],
) => renderShareCard({
  ...card,
  draw: async ({ ctx, u, height, palette, keepFree }) => {
    ctx.scale(u(1), u(1))
    const sheet = { ctx, palette, height, shape: cardShape(height), keepFree }
    const blocks = blocksOf(sheet)
    await stackBlocks(height, [fittingTitle(sheet, title, titleSizes[sheet.shape], blocks), ...blocks])
  },
})

const roomOf = (height: number) => {
  const top = height >= 600 ? 70 : 62
  return { top, room: height - 20 - top }
}
const leastGap = 8

/** Returns the top of each block. Spare height widens the gaps, then the margins above and below. */
export function blockOffsets(height: number, heights: readonly number[]): number[] {
  const { top, room } = roomOf(height)
  const spare = room - heights.reduce((sum, h) => sum + h, 0)
  const gaps = heights.length - 1
  const gap = gaps ? Math.min(60, Math.max(leastGap, spare / gaps)) : 0
  let y = top + Math.max(0, spare - gap * gaps) / 2
  return heights.map(h => {
    const place = y
    y += h + gap
    return place
  })
}

async function stackBlocks(height: number, blocks: readonly ShareBlock[]) {
  const places = blockOffsets(height, blocks.map(({ h }) => h))
  for (const [index, block] of blocks.entries()) await block.draw(places[index] ?? 0)
}

/** A long title is set smaller until neither it nor what stands below it runs off the picture. */
function fittingTitle(sheet: BlockContext, text: string, size: number, others: readonly ShareBlock[]): ShareBlock {
  const usedHeight = others.reduce((sum, { h }) => sum + h + leastGap, 0)
  for (let smaller = size; ; smaller--) {
    const { block, fits } = titleBlock(sheet, text, smaller)
    if (smaller <= 18 || (fits && block.h + usedHeight <= roomOf(sheet.height).room)) return block
  }
}

function titleBlock({ ctx, palette }: BlockContext, text: string, size: number) {
  const font = displayFont(size)
  ctx.font = font
  const lines = balanceTextLines(ctx, text, width)
  const block: ShareBlock = {
    h: 1.05 * size * lines.length,
    draw: top => lines.forEach((line, i) => {
      drawStyledText(ctx, line, left, top + (0.82 + 1.05 * i) * size, { font, colour: palette.light })
    }),
  }
  return { block, fits: lines.every(line => ctx.measureText(line).width <= width) }
}

/** Figures side by side across the full width. They get smaller if they would touch. */
export function figuresBlock({ ctx, palette }: BlockContext, figures: readonly Figure[], size: number): ShareBlock {
  const widths = figures.map(({ value, label }) =>
    Math.max(measureTextWidth(ctx, value, displayFont(size)), measureTextWidth(ctx, label, textFont(16))))
  const usedWidth = widths.reduce((sum, w) => sum + w, 0)
  const gaps = Math.max(1, figures.length - 1)
  const part = Math.min(1, (width - 12 * gaps) / usedWidth)
  const space = (width - part * usedWidth) / gaps

  return {
    h: size + 20,
    draw: top => {
      let x = left
      figures.forEach(({ value, label }, i) => {
        drawStyledText(ctx, value, x, top + 0.8 * size, { font: displayFont(part * size), colour: palette.light })
        drawStyledText(ctx, label, x, top + size + 16, { font: textFont(part * 16), colour: palette.light })
        x += part * (widths[i] ?? 0) + space
      })
    },
  }
}

export function detailBlock({ ctx, palette }: BlockContext, row: DetailRow, size: number, rule = true): ShareBlock {
  const height = row.cover ? 1.5 * size : size
  const above = rule ? 12 : 0
  return {
    h: height + above,
    draw: async top => {
      if (rule) {
        ctx.fillStyle = hexToRgba(palette.accent, 0.3)
        ctx.fillRect(left, top, width, 1.5)
      }
      const middle = top + above + height / 2
      if (row.cover) await drawBookCover(ctx, row.cover, left, top + above, size, { radius: 4 })
      else drawInitials(ctx, row.initials ?? '', left + size / 2, middle, size, palette)

      const [x, room] = [left + size + 16, 296 - size]
      drawEllipsizedText(ctx, row.title, x, middle - 3, room, { font: textFont(16, 600), colour: palette.light })
      const ink = { font: textFont(16), colour: palette.light }
      const name = ellipsizeText(ctx, row.name, room - measureTextWidth(ctx, row.rest, ink.font))
      drawStyledText(ctx, name, x, middle + 18, ink)
      drawStyledText(ctx, row.rest, x + measureTextWidth(ctx, name, ink.font), middle + 18, ink)
    },
  }
}

function drawInitials(ctx: Context, text: string, x: number, y: number, size: number, palette: ShareThemeColors) {
  fillDisc(ctx, x, y, size / 2, palette.accent)
  ctx.textAlign = 'center'
  drawStyledText(ctx, text, x, y + 0.13 * size, { font: textFont(0.38 * size, 600), colour: palette.from })
  ctx.textAlign = 'left'
}

interface BarsLook {
  /** Height of the largest bar. */
  size: number
  /** Colour of each value in a group. */
  colours?: readonly string[]
  highlight?: number
}

export function barsBlock(
  { ctx, palette, keepFree }: BlockContext, bars: readonly Bar[], { size, colours = [], highlight }: BarsLook,
): ShareBlock {
  const above = bars.some(({ top }) => top) ? 18 : 0
  const most = Math.max(1, ...bars.flatMap(({ values }) => values))
  const slot = width / bars.length
  const group = bars[0]?.values.length ?? 1
  const barWidth = Math.min(group > 1 ? 10 : 34, (slot - 6) / group - (group - 1) * 2)
  const groupWidth = group * barWidth + (group - 1) * 3

  return {
    h: above + size + 20,
    draw: top => {
      const base = top + above + size
      keepFree(left, base - size, width, size)
      ctx.textAlign = 'center'
      bars.forEach(({ label, values, top: text }, index) => {
        const centre = left + slot * (index + 0.5)
        values.forEach((value, i) => {
          const x = centre - groupWidth / 2 + i * (barWidth + 3)
          const colour = index === highlight ? palette.light : colours[i] ?? palette.accent
          drawBar(ctx, x, base, barWidth, value && Math.max(2, value / most * size), colour, palette.light)
        })
        const height = Math.max(...values) / most * size
        if (text) drawStyledText(ctx, text, centre, base - height - 6, {
          font: textFont(14, 600), colour: palette.light,
        })
        drawStyledText(ctx, label, centre, base + 16, { font: textFont(13, 500), colour: palette.light, alpha: 0.8 })
      })
      ctx.textAlign = 'left'
    },
  }
}

function drawBar(
  ctx: Context, x: number, base: number, barWidth: number, height: number, colour: string, light: Colour,
) {
  if (height > 0) {
    ctx.fillStyle = colour
    roundedRectPath(ctx, x, base - height, barWidth, height, Math.min(3, barWidth / 2, height / 2))
    ctx.fill()
  } else {
    ctx.fillStyle = hexToRgba(light, 0.25)
    ctx.fillRect(x, base - 1.5, barWidth, 1.5)
  }
}
