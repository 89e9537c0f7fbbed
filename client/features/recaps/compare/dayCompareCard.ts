import { centre, contentTop } from '@/components/share/cards/layout'
import { hexToRgba, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingSize, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeColors, ShareThemeId } from '@/components/share/engine/themes'
import { contentLeft, contentWidth } from '../pictures/layout'

export interface DayCompareRow {
  name: string
  now: string
  then: string
  /** Whether today's value is higher. */
  more: boolean
  change: string
}

export interface DayCompareCard {
  title: string
  /** Text at the top right. */
  date: string
  /** Names of the two days. */
  names: [string, string]
  rows: readonly DayCompareRow[]
}

export const drawDayCompare = (
  card: DayCompareCard, format: ShareFormat, theme: ShareThemeId, scale: number,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label: card.date, draw: context => drawContent(context, card) })

const sizes = {
  tall: { figure: 56, row: 100, title: 38, aside: 104, foot: 16, name: 13.5, change: 13, step: 19 },
  middle: { figure: 44, row: 74, title: 32, aside: 96, foot: 16, name: 13.5, change: 13, step: 19 },
  short: { figure: 34, row: 56, title: 26, aside: 96, foot: 8, name: 12, change: 11.5, step: 15 },
}

const bottomMargin = 20

/** Horizontal centres of the figures of the two days. */
type Columns = readonly [number, number]

function drawContent({ ctx, u, height, palette }: CardDrawContext, { title, names, rows }: DayCompareCard) {
  ctx.scale(u(1), u(1))
  ctx.textAlign = 'center'
  const { accent, light } = palette
  const size = sizes[cardShape(height)]
  const titleSize = Math.max(0.6 * size.title, fittingSize(ctx, [title], contentWidth, size.title, displayFont))

  const contentHeight = titleSize + 34 + size.row * rows.length
  const freeHeight = height - contentTop - bottomMargin - contentHeight
  const titleTop = contentTop + Math.max(4, freeHeight / 2)
  drawEllipsizedText(ctx, title, centre, titleTop + 0.82 * titleSize, 320, {
    font: displayFont(titleSize), colour: light,
  })

  const columns: Columns = [centre - size.aside, centre + size.aside]
  const namesTop = titleTop + titleSize + 12
  const nameFont = textFont(13.5, 600)
  drawStyledText(ctx, names[0], columns[0], namesTop + 14, { font: nameFont, colour: accent })
  drawStyledText(ctx, names[1], columns[1], namesTop + 14, { font: nameFont, colour: accent, alpha: 0.75 })

  const figures = rows.flatMap(({ now, then }) => [now, then])
  const figureFont = displayFont(fittingSize(ctx, figures, 112, size.figure, displayFont))
  rows.forEach((row, index) => {
    const y = namesTop + 22 + index * size.row
    ctx.fillStyle = hexToRgba(accent, 0.3)
    ctx.fillRect(contentLeft, y, contentWidth, Math.max(1, 1 / u(1)))
    drawRow(ctx, row, y, { columns, size, figureFont, palette })
  })
}

interface RowStyle {
  columns: Columns
  size: typeof sizes.tall
  figureFont: string
  palette: ShareThemeColors
}

function drawRow(
  ctx: Context, { name, now, then, more, change }: DayCompareRow, top: number,
  { columns, size, figureFont, palette: { accent, light } }: RowStyle,
) {
  const middle = top + (size.row - size.foot) / 2
  const baseline = middle + 0.36 * size.figure
  drawStyledText(ctx, now, columns[0], baseline, { font: figureFont, colour: light })
  drawStyledText(ctx, then, columns[1], baseline, { font: figureFont, colour: light, alpha: 0.6 })

  drawStyledText(ctx, name, centre, middle, { font: textFont(size.name, 600), colour: accent })
  drawStyledText(ctx, change, centre, middle + size.step, {
    font: textFont(size.change, more ? 600 : 400), colour: light, alpha: more ? 1 : 0.75,
  })
}
